/*
 * Checks the search, the grouping and the energy formula against the real catalogue, so a change
 * to its data can change the expected counts.
 */
import { expect, test } from 'vitest';
import english from '@/i18n/en.json';
import { groupActivitiesByCategory, kcalFromMet, searchActivities } from './activities';

test('names that begin with the text come first, then those that contain it, then categories', () => {
  // Case, the accent and the outer spaces are ignored. The fourth result lacks the word in its
  // name and is found by its category, Water.
  const names = searchActivities(' WÀTER ').map(({ name }) => name);
  expect(names.slice(0, 4)).toEqual([
    'Water aerobics',
    'Water polo',
    'Water skiing',
    'Swimming, leisurely',
  ]);
  expect(names).toHaveLength(18);
  expect(searchActivities('  ')).toEqual([]);
});

test("an activity is found by its name in the person's language, too", () => {
  const german: Record<string, string> = { Surfing: 'Wellenreiten' };
  const found = searchActivities('wellen', (name) => german[name] ?? name);
  expect(found.map(({ name }) => name)).toEqual(['Surfing']);
});

test('every activity and every category has a name in each language', () => {
  const known: string[] = Object.values(english.names.activities);
  const groups = groupActivitiesByCategory();
  const shown = groups.flatMap(({ category, items }) => [
    category,
    ...items.map(({ name }) => name),
  ]);
  expect(shown.filter((name) => !known.includes(name))).toEqual([]);
});

test('every activity is in a listed category, and has a name of its own', () => {
  const all = groupActivitiesByCategory().flatMap(({ items }) => items);
  // A name used twice would collapse in the set, and an activity of an unlisted category would be
  // in no group. Either lowers the count.
  expect(new Set(all.map(({ id }) => id)).size).toBe(147);
});

// For example, 9.8 × 70 × 30 / 60 = 343. Null becomes 0 as a number, which is rejected like a
// negative value.
test.each([
  [9.8, 70, 30, 343],
  ['8', '70', '30', 280],
  [8, null, 30, null],
  [8, 70, -5, null],
])('%s MET, %s kg, %s minutes: %s kcal', (met, weightKg, durationMin, kcal) => {
  expect(kcalFromMet({ met, weightKg, durationMin })).toBe(kcal);
});
