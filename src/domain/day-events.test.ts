/*
 * Checks which events follow from two versions of a day. A helper completes both versions from an
 * empty day and reduces the events to type and data, which are compared in order.
 */
import { expect, test } from 'vitest';
import { dayEvents } from './day-events';
import type { DiaryDay } from './records';

const date = '2027-01-01';
const person = {
  mealNames: ['Breakfast', 'Lunch'],
  goals: { proteins: { min: 150 }, water_ml: { min: 500 } },
  energy: { base: 2000, earned: 0, isMeasured: false },
};
const item = (uuid: string, meal: number, proteins = 0) => ({
  uuid,
  meal,
  name: uuid,
  nutrition: { proteins },
  quantity: 2,
});
const glass = (uuid: string, amount: number) => ({ uuid, amount, time: '' });
const blank = { items: [], water: [], body_stats: {} };

const happened = (before: Partial<DiaryDay>, after: Partial<DiaryDay>) =>
  dayEvents(date, { ...blank, ...before }, { ...blank, ...after }, person).map(({ type, data }) => {
    // The date is part of each event, so it is checked here and left out of the expected data.
    const { date: day, ...said } = data;
    expect(day).toBe(date);
    return [type, said];
  });

test('several entries of a meal are one event, and a change is none', () => {
  const before = { items: [item('bread', 0)] };
  const after = { items: [item('bread', 1), item('soup', 1), item('stew', 1), item('tea', 0)] };
  const named = (name: string) => expect.objectContaining({ name });
  // The bread keeps its uuid when it moves to lunch, so it isn't a new entry. Lunch comes first
  // because the soup is the first new item in the list.
  expect(happened(before, after)).toEqual([
    ['meal.logged', { meal: 1, meal_name: 'Lunch', items: [named('soup'), named('stew')] }],
    ['meal.logged', { meal: 0, meal_name: 'Breakfast', items: [named('tea')] }],
  ]);
  expect(happened(after, after)).toEqual([]);
  expect(happened(after, before)).toEqual([]);
});

test('water, measurements and goals are events when they are added, not when they are removed', () => {
  const before = { items: [item('whey', 0, 70)], water: [glass('one', 300)], body_stats: {} };
  const after = {
    items: [item('whey', 0, 76)],
    water: [glass('one', 300), glass('two', 200)],
    body_stats: { weight: 80, weight_unit: 'kg', waist: null },
  };
  // Protein rises from 2 × 70 = 140 to 2 × 76 = 152 and passes 150, while water reaches its 500
  // exactly. The whey was there before, so no meal is logged, and the empty waist is left out.
  expect(happened(before, after)).toEqual([
    ['water.logged', { amount_ml: 200, total_ml: 500 }],
    ['body_stat.logged', { body_stats: { weight: 80, weight_unit: 'kg' } }],
    ['goal.reached', { metric: 'proteins', value: 152, target: 150 }],
    ['goal.reached', { metric: 'water_ml', value: 500, target: 500 }],
  ]);
  expect(happened(after, before)).toEqual([]);
});
