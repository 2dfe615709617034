/*
 * Checks the macro presets in both directions, from grams to a preset's name and from a preset to
 * goals in grams, and then the notes about unusual goals. Names and notes are compared as
 * translated texts, so a change of wording can fail these tests.
 */
import { expect, test } from 'vitest';
import { translate } from '@/i18n';
import { goalNotes, MACRO_PRESETS, matchedPreset, withMacroPreset } from './macro-goals';
import { Nutrition } from './nutrition';

// The first row has about 32, 38 and 30 percent of its energy, just within the tolerance of 2
// around 30, 40 and 30. With 165 g, protein reaches 33 percent and no preset matches.
test.each([
  [160, 190, 66, 'Balanced'],
  [165, 185, 66, 'Custom'],
  [125, 25, 156, 'Keto'],
  [0, 0, 0, null],
])('%d g, %d g and %d g are %s', (proteins, carbohydrates, fat, name) => {
  const preset = matchedPreset(Nutrition.macroPercents({ proteins, carbohydrates, fat }));
  expect(preset && translate(preset)).toBe(name);
});

test('a preset for macros keeps their other settings', () => {
  const proteins = { sharedGoal: false, isMin: true, isPercent: true, min: 30, days: [1] };
  const sodium = { max: 2300 };
  const goals = withMacroPreset({ proteins, sodium }, MACRO_PRESETS[0]!);
  expect(goals).toMatchObject({
    sodium,
    carbohydrates: { sharedGoal: true, isMin: false, max: 200 },
    fat: { max: 67 },
  });
  // The old `min` is gone. 150 g are 30 percent of 2000 kcal at 4 kcal per gram, though these
  // goals contain no calories.
  expect(goals.proteins).toEqual({
    sharedGoal: false,
    isMin: true,
    showInDiary: true,
    showInStats: true,
    isPercent: false,
    max: 150,
    days: Array(7).fill(150),
  });
});

// The limits themselves give no note: 1200 and 5000 are allowed, and 5250 differs from 5000 by
// exactly 5 percent. 1899 is 101 below 2000, where 100 would still pass.
test.each([
  [1199, 1199, /^Extreme calorie target \(1199 kcal\)/],
  [1200, 1200, undefined],
  [5000, 5250, undefined],
  [5001, 5001, /Double-check/],
  [2000, 1899, 'Macros sum to 1899 kcal, calorie goal is 2000 kcal.'],
  [2000, 0, /^Set protein/],
])('a goal of %d kcal with macros of %d kcal', (calorieGoal, macroEnergy, note) => {
  const texts = goalNotes(calorieGoal, macroEnergy).map(({ text }) =>
    translate(text.key, text.values),
  );
  expect(texts).toEqual(note ? [expect.stringMatching(note)] : []);
});
