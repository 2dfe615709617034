/*
 * Checks what a template stores, and the count and main figures that are derived from it.
 */
import { expect, test } from 'vitest';
import { makeTemplate, templateCount, templateFigures } from './goal-templates';

test('a goal template shows the number of its goals and the main ones', () => {
  // Sodium has no value and isn't counted, so the 3 consists of calories, proteins and water.
  const goals = { calories: { max: 2000 }, proteins: { max: 150 }, sodium: { min: null } };
  const at = new Date('2026-03-05T07:41:09.123Z');
  const template = makeTemplate(' Cut ', goals, 2000, at);
  expect(template).toEqual({
    id: at.getTime(),
    name: 'Cut',
    createdAt: '2026-03-05T07:41:09.123Z',
    goals,
    waterGoalMl: 2000,
    goalCount: 3,
  });
  expect(templateFigures(template)).toEqual([
    { id: 'calories', value: 2000 },
    { id: 'proteins', value: 150 },
  ]);
  // Without a stored count the goals are counted anew. The 8368 kJ become 2000 kcal, and 30% of
  // that is 600 kcal, or 67 g of fat.
  const old = { kilojoules: { max: 8368 }, fat: { max: 30, isPercent: true } };
  const early = { ...template, goals: old, waterGoalMl: null, goalCount: undefined };
  expect(templateCount(early)).toBe(2);
  expect(templateFigures(early).map(({ value }) => value)).toEqual([2000, 67]);
});
