import { roundTo, toNumber } from '../arithmetic';
import { inStoredOrder } from '../lists';
import { Nutrition } from '../nutrition';
import type { NutritionMap } from '../records';
import { lookupOffUnit, OFF_IU_FACTORS } from './off-units';
import type { FoundFood } from './found-food';

interface UsdaNutrient {
  nutrientId?: number;
  nutrient?: { id?: number };
  value?: number | null;
  amount?: number | null;
}
/** A food in FoodData Central. */
export interface UsdaFood {
  fdcId?: number;
  description?: string;
  dataType?: string;
  gtinUpc?: string;
  brandOwner?: string;
  brandName?: string;
  servingSizeUnit?: string;
  foodNutrients?: UsdaNutrient[];
}

const USDA_NUTRIENT_IDS: Record<number, string> = {
  1008: 'calories',
  1062: 'kilojoules',
  1003: 'proteins',
  1004: 'fat',
  1258: 'saturated-fat',
  1257: 'trans-fat',
  1292: 'monounsaturated-fat',
  1293: 'polyunsaturated-fat',
  1005: 'carbohydrates',
  2000: 'sugars',
  1235: 'added-sugars',
  1079: 'fiber',
  1093: 'sodium',
  1253: 'cholesterol',
  1087: 'calcium',
  1089: 'iron',
  1092: 'potassium',
  1090: 'magnesium',
  1095: 'zinc',
  1091: 'phosphorus',
  1162: 'vitamin-c',
  1106: 'vitamin-a',
  1114: 'vitamin-d',
  1109: 'vitamin-e',
  1185: 'vitamin-k',
  1165: 'b1',
  1166: 'b2',
  1167: 'b3',
  1175: 'b6',
  1177: 'b9',
  1178: 'b12',
};
/** Vitamin D in international units. Branded foods have it only in this form. */
const VITAMIN_D_IU = 1110;
/** Foundation foods have their energy computed in two ways. The more exact one comes first. */
const OTHER_ENERGY = [2048, 2047];

/** Turns a result into a food. All values are for 100 g or ml, whatever the serving size is. */
export function mapUsdaFood(food: UsdaFood): FoundFood {
  const amounts = new Map(
    (food.foodNutrients ?? []).flatMap(({ nutrientId, nutrient, value, amount }) => {
      const stated = value ?? amount;
      return stated == null ? [] : [[nutrientId ?? nutrient?.id, toNumber(stated)] as const];
    }),
  );
  const nutrition: NutritionMap = {};
  for (const [id, name] of Object.entries(USDA_NUTRIENT_IDS))
    if (amounts.has(Number(id))) nutrition[name] = roundTo(amounts.get(Number(id))!, 4);
  const units = amounts.get(VITAMIN_D_IU);
  if (units !== undefined)
    nutrition['vitamin-d'] ??= roundTo(units * OFF_IU_FACTORS['vitamin-d']!, 4);
  const energy = OTHER_ENERGY.map((id) => amounts.get(id)).find((kcal) => kcal !== undefined);
  nutrition.calories ??= energy ?? roundTo(Nutrition.kjToKcal(nutrition.kilojoules ?? 0), 1);
  if (nutrition.calories && !nutrition.kilojoules)
    nutrition.kilojoules = roundTo(Nutrition.kcalToKj(nutrition.calories), 1);
  Nutrition.deriveSodiumSalt(nutrition);
  // Here labels state carbohydrates without fibre, so it is subtracted.
  const { carbohydrates, fiber, sugars = 0 } = nutrition;
  if (carbohydrates && fiber)
    nutrition.carbohydrates = roundTo(Math.max(carbohydrates - fiber, sugars), 4);
  return {
    name: (food.description ?? '').trim(),
    brand: (food.brandOwner || food.brandName || '').trim(),
    barcode: food.fdcId ? `fdcId_${food.fdcId}` : (food.gtinUpc ?? ''),
    unit: lookupOffUnit(food.servingSizeUnit)?.standard === 'ml' ? 'ml' : 'g',
    portion: 100,
    quantity: 1,
    imgUrl: '',
    categories: [],
    nutrition,
    dataType: food.dataType ?? null,
  };
}

const USDA_DATA_TYPES = ['Foundation', 'SR Legacy', 'Survey (FNDDS)', 'Branded', 'Experimental'];

/** Sorts foods from laboratories before those from package labels. */
export const sortUsdaByDataType = (foods: readonly FoundFood[]) =>
  inStoredOrder(foods, USDA_DATA_TYPES, ({ dataType }) => dataType ?? '');
