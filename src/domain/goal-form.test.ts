/*
 * Checks the way of a goal from storage to the texts of a form and back, and the two switches that
 * rewrite those texts. Most forms here are an empty one with a few fields replaced, so each case
 * states only what was typed.
 */
import { expect, test } from 'vitest';
import { formToGoal, goalToForm, switchPercent, switchShared } from './goal-form';
import type { Goal } from './records';

const empty = goalToForm(undefined, null);
/**
 * Fills up to seven texts from Sunday on, the length that a form has.
 */
const sunday = (...days: string[]) => [...days, ...Array(7 - days.length).fill('')];

// Without a shared goal, the highest weekday also becomes the single value, here 2500. If no
// weekday has one, that value is null rather than 0.
test.each([
  ['a comma', { value: '1,5' }, null, { max: 1.5 }],
  ['a zero', { value: '0' }, null, { max: null }],
  ['a minimum', { value: '30', isMin: true }, null, { min: 30 }],
  ['kilojoules', { value: '8368' }, 'kJ', { max: 2000 }],
  [
    'a goal for some weekdays',
    { sharedGoal: false, days: sunday('', '2000', '2500') },
    'kcal',
    { max: 2500, days: [null, 2000, 2500, null, null, null, null] },
  ],
  ['a goal for no weekday', { sharedGoal: false, isMin: true }, null, { min: null }],
])('%s is read as typed', (_, typed, unit, goal) => {
  const read = formToGoal({ ...empty, ...typed }, unit);
  expect(read).toMatchObject(goal);
  // The goal is stored under one of the two keys, chosen by isMin.
  expect('min' in read && 'max' in read).toBe(false);
});

test('a saved goal opens as it was typed', () => {
  // 2099.904 kcal is 8786 kJ once rounded. The form's value comes from Sunday, not from the
  // maximum of 2500, and the weekdays that the short list lacks become empty texts.
  const perDay: Goal = { sharedGoal: false, showInStats: false, days: [2099.904, null], max: 2500 };
  expect(goalToForm(perDay, 'kJ')).toMatchObject({
    sharedGoal: false,
    isMin: false,
    showInDiary: true,
    showInStats: false,
    value: '8786',
    days: sunday('8786'),
  });
  expect(goalToForm(perDay, 'kcal').value).toBe('2100');
  // The values of single days appear only if the goals differ.
  expect(goalToForm({ min: 50, days: Array(7).fill(50) }, null)).toMatchObject({
    value: '50',
    days: sunday(),
  });
});

test('a goal for each weekday begins with the one for all days', () => {
  const perDay = switchShared({ ...empty, value: '2000' });
  expect(perDay).toMatchObject({ sharedGoal: false, days: Array(7).fill('2000') });
  // The weekdays are still all '2000', so they count as not differing and take the new '1800'.
  // Weekdays that differ survive both switches, as the next case shows.
  const again = switchShared({ ...switchShared(perDay), value: '1800' });
  expect(again.days).toEqual(Array(7).fill('1800'));
  const weekend = { ...perDay, days: sunday('2500', '2000') };
  expect(switchShared(switchShared(weekend))).toEqual(weekend);
});

test('a goal can be changed from grams to percent of the energy and back', () => {
  // 50 g are 7.69% of 2600 kcal. 8% would give 52 g, so one decimal is needed, while 23% gives
  // 149.5 g, which rounds to 150. Text that isn't a number stays as typed.
  const typed = { ...empty, value: '50', days: sunday('150', 'much') };
  const percent = switchPercent(typed, 2600, 4);
  expect(percent).toMatchObject({ isPercent: true, value: '7.7', days: sunday('23', 'much') });
  expect(switchPercent(percent, 2600, 4)).toEqual(typed);
});
