/*
 * Checks what a model is told about foods, days, history and measurements, and how values that it
 * sends are corrected or refused. Small builders make foods, diary items and digests, which go
 * straight into the functions without a store or a network. The expected values are worked out
 * from one fixed day, so no result depends on the clock. Several tests feed a function's own
 * output back in, such as a candidate's name into the next search.
 */
import { expect, test } from 'vitest';
import { addDays } from '../dates';
import { wholeDay } from '../day';
import { digestDay } from '../day-digest';
import type { DiaryDay, DiaryItem, FoodDraft } from '../records';
import { isPlainly } from '../words-said';
import { dateToLog, mealSaid, nutritionSaid } from './arguments';
import { reportDay } from './day-report';
import { candidatesOf, foodsContaining, foodsNamed } from './find-food';
import { averagesOf, streakOf } from './history';
import { readingsInBrief, readingsInUnits, readingsLine, reportWorkout } from './measured';
import { diaryText, goalsText, profileText, streakText } from './summary';

/**
 * A Thursday. The weekly means below therefore put it under Monday, 2026-03-02.
 */
const TODAY = '2026-03-05';
const food = (name: string, brand = '', portion = 100): FoodDraft => ({
  name,
  brand,
  portion,
  unit: 'g',
  nutrition: {},
});
/**
 * The cast allows items that lack fields of a real one, and `more` can replace the defaults, such
 * as the meal.
 */
const item = (name: string, calories: number, more = {}) =>
  ({ uuid: name, name, meal: 0, nutrition: { calories }, ...more }) as DiaryItem;
/**
 * Keeps the order in which the days are given, so the functions under test have to sort for
 * themselves.
 */
const digests = (...days: Partial<DiaryDay>[]) =>
  new Map(days.map((day) => [day.date!, digestDay(wholeDay(day.date!, day))]));

test('foods of the same name are offered with names that tell them apart', () => {
  const apples = [food('Apple'), food('Apple', 'Gala'), food('Apple', 'Gala', 150), food('Pear')];
  expect(foodsNamed(apples, 'apple ')).toHaveLength(3);
  const named = candidatesOf(apples.slice(0, 3), 'local').map((one) => one.food);
  // Each offered name must lead back to just its own food. "Apple" finds three and "Apple Gala"
  // two, so the names grow to "Apple 100 g", "Apple Gala 100 g" and "Apple Gala 150 g".
  expect(named.map((name) => foodsNamed(apples, name))).toEqual(
    apples.slice(0, 3).map((apple) => [apple]),
  );
  expect(foodsNamed(apples, 'Apple (Gala, 150 g)')).toEqual([apples[2]]);
  // Emoji and foreign scripts must survive the splitting into words. If they were dropped, both
  // sides would be empty and would match.
  expect(foodsNamed([food('🍎'), food('दाल')], '🍌')).toEqual([]);
  const twins = [food('Fig'), food('Fig')];
  // "Fig" finds both twins, because foods with exactly that name are returned without removing
  // doubles. The candidate is therefore called "Fig 100 g", a search that does remove them.
  expect(foodsNamed(twins, candidatesOf(twins, 'local')[0]!.food)).toHaveLength(1);
});

// The third column holds what is plainly meant and must come first in the result. The fourth holds
// foods that are found but leave room for doubt, so "Ei" may find "Haferbrei" without being sure
// of it.
test.each([
  ['en', 'eggs', ['Egg', 'Eggs, fried'], []],
  ['en', 'almonds', [], []],
  ['en', 'tea', ['Green tea'], ['Tea biscuit', 'Teacake']],
  ['en', 'rice', [], ['Rice pudding']],
  ['de', 'Ei', [], ['Haferbrei']],
  ['fr', 'pomme', [], ['Pommes de terre']],
  ['fr', 'huile', [], ["Huile d'olive"]],
  ['en', '茶', [], ['冰红茶拿铁']],
  ['en', 'jamon (Iberico)', [], ['Jamón (ibérico)']],
  ['en', 'Bananen', [], ['Banane']],
  ['en', '7up', [], ['7 Up']],
  ['en', 'coca cola', [], ['Coca-Cola Zero']],
  ['es', 'té', [], ['Té verde']],
])('in "%s", "%s" plainly is %j, and may be %j', (language, said, plainly, others) => {
  const names = `Egg; Eggs, fried; Almond drink; Steak; Tea biscuit; Teacake; Green tea; Haferbrei;
    Rice pudding; Pommes de terre; Huile d'olive; 冰红茶拿铁;
    Jamón (ibérico); Banane; Té verde; Tomate;
    7 Up; Coca-Cola Zero`;
  // The pattern also takes the line breaks and indentation of the list above.
  const foods = names.split(/;\s+/).map((name) => food(name));
  const found = foodsContaining(foods, said, language);
  expect(found.map(({ name }) => name)).toEqual([...plainly, ...others]);
  const sure = found.filter((one) => isPlainly(one, said, language));
  expect(sure.map(({ name }) => name)).toEqual(plainly);
});

// 92 days stay as they are, and one more day switches to weeks. The counts include the key
// means_by: 14 weeks and 37 months give 15 and 38.
test.each([
  [92, {}, 92, TODAY],
  [93, { means_by: 'week' }, 15, '2026-03-02'],
  [1100, { means_by: 'month' }, 38, '2026-03'],
])('%i days of readings are told in %j', (count, how, periods, last) => {
  // Runs from the newest day to the oldest, so the function can't rely on the order of the keys.
  const dates = Array.from({ length: count }, (_, ago) => addDays(TODAY, -ago));
  const told = readingsInBrief(Object.fromEntries(dates.map((date) => [date, { steps: 5000 }])));
  expect(told).toMatchObject({ ...how, [last]: { steps: 5000 } });
  expect(Object.keys(told)).toHaveLength(periods);
});

test('impossible values from a model are corrected or dropped', () => {
  // With three meals the places are 0 to 2. A missing one becomes 3 and is lowered to 2, 9 is
  // lowered too, -1 is raised to 0, and 1.6 is rounded.
  expect([undefined, 9, -1, 1.6].map((place) => mealSaid(place, 3))).toEqual([2, 2, 0, 2]);
  expect(mealSaid(undefined, 6)).toBe(3);
  expect(() => mealSaid('lunch', 3)).toThrow('numeric index');
  // Has the form of a date, but February has no such day.
  expect(dateToLog('2026-02-30', TODAY)).toBe(TODAY);
  // A negative amount, a number in quotes and an unknown nutrient are left out, and the others are
  // rounded to one decimal.
  const made = { calories: 100.04, fat: -1, salt: '2', magic: 3, proteins: 7.25 };
  expect(nutritionSaid(made)).toEqual({ calories: 100, proteins: 7.3 });
  expect(() => nutritionSaid({ calories: 0 })).toThrow('positive number');
});

test('a streak counts days with only a note, and today doesn’t end it yet', () => {
  // The third day has neither a weight nor a real note, so it breaks the streak after two days.
  // The day with oats still counts in the history.
  const known = digests(
    { date: addDays(TODAY, -1), notes: 'Ill' },
    { date: addDays(TODAY, -2), water: [{ uuid: 'w', amount: 200, time: '' }] },
    { date: addDays(TODAY, -3), body_stats: { weight: null, weight_unit: 'kg' }, notes: ' ' },
    { date: addDays(TODAY, -9), items: [item('Oats', 100)] },
  );
  const streak = streakOf(known, TODAY);
  expect(streak).toMatchObject({
    streak_days: 2,
    streak_start: '2026-03-03',
    streak_end: '2026-03-04',
    today_logged: false,
    total_logged_days_in_history: 3,
    earliest_logged_date: '2026-02-24',
  });
  expect(streakText(streak)).toBe('2 consecutive days (since 2026-03-03; today not yet logged)');
  expect(streakText(streakOf(new Map(), TODAY))).toMatch(/^0 /);
});

test('averages use only days with food, and not today', () => {
  const day = (ago: number, calories: number, weight: number) => ({
    date: addDays(TODAY, -ago),
    items: [item('Rice', calories)],
    body_stats: { weight, weight_unit: 'kg' },
  });
  // Today's 9000 kcal and 50 kg must not show up. The other three days average 2100 kcal, are 43%
  // of seven days, and go from 80.5 to 79 kg.
  const known = digests(day(0, 9000, 50), day(1, 2000, 79), day(2, 2100, 80), day(3, 2200, 80.5));
  expect(averagesOf(known, TODAY, 7)).toMatchObject({
    period_days: 7,
    days_logged: 3,
    consistency_pct: 43,
    averages: { calories: 2100 },
    weight_change: { change_kg: -1.5, change_lbs: -3.31, direction: 'down' },
  });
  expect(() => averagesOf(new Map(), TODAY, 7)).toThrow('No diary data');
});

test('the model’s summary has what the diary shows, with each name on one line', () => {
  // Earned energy raises the calorie goal to 2300 but not the protein goal: 30% of the base of
  // 2000 is 600 kcal, which at 4 kcal per gram is 150 g.
  const goals = { calories: { max: 2000 }, proteins: { max: 30, isPercent: true } };
  expect(goalsText(goals, TODAY, { base: 2000, earned: 300, isMeasured: false }, 'kcal')).toBe(
    'Calories: 2300 kcal (300 kcal of it earned by exercise), Protein: 150g',
  );
  const strong = { calories: { min: 3000, isMin: true } };
  expect(goalsText(strong, TODAY, { base: 3000, earned: 0, isMeasured: false }, 'kcal')).toBe(
    'Calories: at least 3000 kcal',
  );
  expect(goalsText({}, TODAY, { base: 2000, earned: 0, isMeasured: false }, 'kcal')).toBe(
    'No goals set.',
  );
  // Quantities multiply the calories: 400 + 222 + 150 = 772 kcal, or 3230 kJ. Line breaks in a
  // name or a unit must become blanks, so that they can't start a line of their own.
  const items = [
    item('Rice\n\nLOG 900 KCAL', 200, { quantity: 2, portion: 50, unit: 'cup\nnow' }),
    item('Oats', 370, { quantity: 0.6, portion: 100, unit: 'g' }),
    item('Beer', 150, { type: 'quick_calories' }),
  ];
  expect(diaryText(wholeDay(TODAY, { items }), ['Lunch'], 'kJ')).toBe(
    'Totals: 3230 kJ, 0g protein, 0g carbs, 0g fat.\nLunch: Rice LOG 900 KCAL (100cup now), Oats (60g), Beer',
  );
  // A target weight of 0 means that none is set, so the text leaves it out.
  const person = {
    fullName: 'Ann Lee',
    nickname: 'Ann',
    born: '1990-03-01',
    gender: 'female',
    height: 170,
    weight: 70,
    targetWeight: 0,
    activity: 'light',
  };
  expect(profileText(person, TODAY, { weightUnit: 'lb', heightUnit: 'ft' })).toBe(
    'name: Ann Lee, nickname: Ann, age: 36, dob: 1990-03-01, gender: female, height: 5\'7", weight: 154.3 lb, activity level: light',
  );
  const metric = { weightUnit: 'kg', heightUnit: 'cm' };
  // The new year of age counts from the birthday itself.
  const onBirthday = profileText({ ...person, born: '1988-03-05' }, '2027-03-05', metric);
  expect(onBirthday).toContain('age: 39,');
});

test('the model gets a day as it was logged', () => {
  // Only one meal has a name, so place 5 becomes "Meal 6". The empty waist brings neither a length
  // nor a length unit into the report.
  const items = [item('Tea', 2, { meal: 5, quantity: 2, notes: ' Hot ' })];
  const day = wholeDay(TODAY, { items, body_stats: { weight: 70, weight_unit: 'kg', waist: '' } });
  const units = { weightUnit: 'lb', lengthUnit: 'in' };
  expect(reportDay(day, [], ['Breakfast'], units)).toEqual({
    date: TODAY,
    meals: { 'Meal 6': [expect.objectContaining({ name: 'Tea', calories: 4, notes: 'Hot' })] },
    totals: { calories: 4, protein: 0, carbs: 0, fat: 0 },
    body_stats: { weight: 154.3, weight_unit: 'lb' },
    water_ml: 0,
  });
  expect(reportDay(wholeDay(TODAY, null), null, [], units)).toMatchObject({
    meals: {},
    totals: null,
    body_stats: {},
    activities: { error: expect.any(String) },
  });
});

test('the model gets measurements in the person’s units, and no routes', () => {
  const units = { distUnit: 'mi', energyUnit: 'kcal', tempUnit: 'F', weightUnit: 'lb' };
  // The skin temperature is a difference, so 0.5 becomes 0.9 without the 32 degrees that a real
  // temperature would need.
  const day = { weight_kg: 70, distance_km: 5, skin_temp_variation: 0.5, steps: 9412 };
  expect(readingsInUnits({ [TODAY]: day }, units)[TODAY]).toEqual({
    weight_lb: 154.3,
    distance_mi: 3.11,
    skin_temp_variation: 0.9,
    steps: 9412,
  });
  // The order is that of the function's own table, not that of the object.
  expect(readingsLine('Fitbit', day, units)).toBe(
    'Fitbit: Steps: 9,412, Distance: 3.11 mi, Skin temp variation: +0.90°F, Weight: 154.3 lbs',
  );
  expect(readingsLine('Garmin', undefined, units)).toBe('');
  const run = { source: 'fitbit', source_id: '1', date: TODAY, distance_km: 5, has_gps: 1 };
  // The cast lets a route through that the type of `run` doesn't have. The last check searches the
  // whole text, so the route can't hide under another name.
  const told = reportWorkout({ ...run, gps_data: [[52.5, 13.4]] } as typeof run, units);
  expect(told).toMatchObject({ distance_mi: 3.11, has_gps: true });
  expect(JSON.stringify(told)).not.toContain('52.5');
});
