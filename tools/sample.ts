/*
 * Builds thirty days of made-up diary that end on a given day, with the foods and goals that go
 * with them. The rows become foods, `eaten` picks foods for each meal by their index, and `sample`
 * adds weight and water to each day. Nothing is random, so the same day gives the same diary.
 */
import { addDays } from '@/domain/dates';
import type { DateKey, DiaryItem, FoodDraft, Goals } from '@/domain/records';
import type { Contents } from '../tests/server';

/** A person's diary for pictures of the app. */

type Row = [name: string, brand: string, portion: number, unit: string, ...macros: number[]];

// Per portion: kcal, fat, carbohydrates, protein.
const rows: Row[] = [
  ['Porridge oats', '', 50, 'g', 187, 3.5, 29.4, 6.8],
  ['Blueberries', '', 80, 'g', 46, 0.3, 11.6, 0.6],
  ['Greek yoghurt', 'Fjord Dairy', 150, 'g', 145, 7.5, 6, 13.5],
  ['Flat white', '', 180, 'ml', 92, 4.9, 7.1, 5],
  ['Sourdough bread', 'Mill & Stone', 60, 'g', 148, 0.9, 28.8, 5.4],
  ['Lentil soup', '', 350, 'g', 238, 5.3, 33, 14],
  ['Apple', '', 150, 'g', 78, 0.3, 20.7, 0.4],
  ['Almonds', '', 25, 'g', 145, 12.5, 5.4, 5.3],
  ['Salmon fillet', '', 140, 'g', 291, 18.2, 0, 30.8],
  ['New potatoes', '', 200, 'g', 150, 0.2, 33, 3.4],
  ['Green beans', '', 120, 'g', 37, 0.2, 8.4, 2.2],
  ['Dark chocolate', 'Cordillera', 20, 'g', 119, 8.6, 9.1, 1.6],
];

/**
 * Keeps the order of the rows, since `eaten` refers to foods by index: insert new rows at the end,
 * or adjust the numbers there.
 */
const foods: FoodDraft[] = rows.map(([name, brand, portion, unit, ...macros]) => {
  const [calories = 0, fat = 0, carbohydrates = 0, proteins = 0] = macros;
  return { name, brand, portion, unit, nutrition: { calories, fat, carbohydrates, proteins } };
});

/** The foods of each meal, by their places in the list above. */
const eaten = [
  [0, 1, 2, 3],
  [5, 4],
  [8, 9, 10],
  [6, 7],
];
/**
 * Goes by the index of the meal, not by the clock: the last meal, at 16:05, comes before the
 * third, at 19:10.
 */
const times = ['07:40', '12:35', '19:10', '16:05'];

/**
 * Takes the first `meals` entries of `eaten`. A uuid joins date, meal and place, so a food may
 * occur only once in a meal; a second helping goes into `quantity`, as with the two portions of
 * bread at 12:35.
 */
function items(date: DateKey, meals: number): DiaryItem[] {
  return eaten.slice(0, meals).flatMap((places, meal) =>
    places.map((place) => ({
      ...(foods[place] as FoodDraft & { name: string }),
      id: null,
      uuid: `${date}-${meal}-${place}`,
      meal,
      addedAt: `${date}T${times[meal]}:00.000Z`,
      quantity: meal === 1 && place === 4 ? 2 : 1,
    })),
  );
}

export function sample(today: DateKey): Contents {
  // Today has just its first two meals. Of the earlier days, those 2, 5, 8 and so on days ago lack
  // the fourth meal. The weight drifts down towards today with a small wave: 73.7 for 29 days ago,
  // 72.4 for today.
  const days = Array.from({ length: 30 }, (_, ago) => {
    const date = addDays(today, -ago);
    return {
      date,
      items: items(date, ago === 0 ? 2 : 4 - (ago % 3 === 2 ? 1 : 0)),
      body_stats: { weight: Number((72.4 + ago * 0.05 + Math.sin(ago) * 0.3).toFixed(1)) },
      water: [250, 500, 250].map((amount, glass) => ({
        uuid: `${date}-water-${glass}`,
        amount,
        time: `${8 + glass * 3}:10`,
      })),
    };
  });
  return { foods, days };
}

export const sampleGoals: Goals = {
  calories: { max: 2100 },
  proteins: { min: 110, isMin: true },
  carbohydrates: { max: 240 },
  fat: { max: 70 },
};
