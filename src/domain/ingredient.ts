import { hasKnownWeight, portionGrams } from './amount';
import { positiveOr, roundTo } from './arithmetic';
import { mealWeight } from './meal-weight';
import { Nutrition, portionNutrition, scaleNutrition } from './nutrition';
import type { FoodDraft, Ingredient, MealDraft } from './records';
import { altUnitGrams } from './units';

type Pickable = FoodDraft & Partial<Pick<MealDraft, 'items' | 'is_recipe'>>;

/**
 * Makes an ingredient from a food or a meal. A saved meal has no amount of its own, so the weight
 * of its ingredients is used. The id of a meal is left out, because in an entry it would mean the
 * food with that id.
 */
export function asIngredient<Record extends Pickable>(record: Record): Record {
  if (!record.items?.length || record.is_recipe) return record;
  const { id: _id, server_id: _server, ...meal } = record;
  return {
    ...(meal as Record),
    portion: mealWeight(record.items) || 100,
    unit: 'g',
    nutrition: Nutrition.sum(record.items.map(Nutrition.calculate)),
  };
}

/**
 * Makes an ingredient from a food that is counted in pieces, slices or cups of its own. It stores the
 * weight of one, because the meal doesn't store the food itself.
 */
export function withPieceWeight<Item extends Ingredient>(item: Item, food: FoodDraft): Item {
  const unit = item.unit || 'g';
  if (altUnitGrams(item.alt_units, unit)) return item;
  const counted = hasKnownWeight(unit, item) ? null : portionGrams(food);
  const grams = altUnitGrams(food.alt_units, unit) ?? counted;
  if (!grams) return item;
  return { ...item, alt_units: [...(item.alt_units ?? []), { abbr: unit, grams }] };
}

/** Turns two portions of 150 g into one of 300 g. */
export function asOnePortion<Item extends Ingredient>(item: Item): Item {
  const quantity = positiveOr(1, item.quantity);
  return {
    ...item,
    portion: roundTo(positiveOr(100, item.portion) * quantity, 4),
    quantity: 1,
    nutrition: scaleNutrition(portionNutrition(item), quantity),
  };
}

const isPicture = (url: unknown) => typeof url === 'string' && url.startsWith('data:');

/** Leaves out pictures that are stored as text, because they would fill the storage for drafts. */
export const withoutPictures = (items: readonly Ingredient[]): Ingredient[] =>
  JSON.parse(
    JSON.stringify(items, (field, value) =>
      field === 'imgUrl' && isPicture(value) ? undefined : value,
    ),
  );

/** Puts the pictures back from the known ingredients. */
export const withPictures = (items: readonly Ingredient[], known: readonly Ingredient[]) =>
  items.map((item) => {
    const same = known.find(({ id, name }) => id === item.id && name === item.name);
    return item.imgUrl === undefined && same?.imgUrl ? { ...item, imgUrl: same.imgUrl } : item;
  });
