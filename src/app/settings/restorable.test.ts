import 'fake-indexeddb/auto';
import { expect, test } from 'vitest';
import { startPhone } from '../../../dev/phone/in-process';
import { openWindowOn } from '../../../dev/phone/window';

test('imported settings can’t blank the diary or send keys to another address', async () => {
  openWindowOn(startPhone().phone);
  const { restorableSettings, setSetting } = await import('.');
  setSetting('gotifyToken', 'secret');
  const fitting = { energyUnit: 'kJ', ntfyUrl: 'https://push.home', foodCategories: ['Soups'] };
  const refused: Record<string, unknown>[] = [
    { mealNames: 5, energyUnit: 1, gotifyUrl: 'https://stranger.example' },
    { mealNames: [], gotifyToken: 'x', updates_latest: '9', appearance: 'dark', constructor: 1 },
    { mealNames: ['Lunch', null], goals: null, visibleNutriments: 5, customNutriments: [5] },
  ];
  expect(refused.map(restorableSettings)).toEqual([{}, {}, {}]);
  expect(restorableSettings(fitting)).toEqual(fitting);
});

test('what somebody has added since the export stays', async () => {
  openWindowOn(startPhone().phone);
  const { restorableSettings, setSetting } = await import('.');
  const soup = { name: 'Soups', label: '🍲' };
  setSetting('foodCategories', ['Bread', soup]);
  setSetting('mealNames', ['Breakfast', 'Lunch', 'Night shift']);
  const file = { foodCategories: ['Soups', 'Fish'], mealNames: ['Frühstück', 'Mittag'] };
  const restored = restorableSettings(file);
  expect(restored).toEqual({
    foodCategories: ['Soups', 'Fish', 'Bread'],
    mealNames: ['Frühstück', 'Mittag', 'Night shift'],
  });
});
