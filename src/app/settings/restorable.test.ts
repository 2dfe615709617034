/*
 * Checks what an imported file may change in the settings of somebody who already uses the app.
 * Each test opens a window on a simulated phone before it imports the settings, stores what the
 * person has, and compares the result of `restorableSettings` with the changes that are due. An
 * empty object means that nothing is taken. Some tests also move the clock, because guesses and
 * defaults turn into choices after a week.
 */
import 'fake-indexeddb/auto';
import { expect, test, vi } from 'vitest';
import { startPhone } from '../../../dev/phone/in-process';
import { DAY } from '@/domain/lengths-of-time';
import { PUSH_SERVICES } from '@/domain/push-services';
import { openWindowOn } from '../../../dev/phone/window';

test('imported settings can’t blank the diary or send keys to another address', async () => {
  openWindowOn(startPhone().phone);
  const { restorableSettings, setSetting } = await import('.');
  // The stored token locks `gotifyUrl` to its present value. No token is stored for ntfy, so
  // `ntfyUrl` may still change.
  setSetting('gotifyToken', 'secret');
  const fitting = { energyUnit: 'kJ', ntfyUrl: 'https://push.home', foodCategories: ['Soups'] };
  // Each row fails for several reasons: a value or list entry of the wrong kind, no meals at all,
  // a secret, or a name like `constructor` that only the table's prototype has.
  const refused: Record<string, unknown>[] = [
    { mealNames: 5, energyUnit: 1, gotifyUrl: 'https://stranger.example' },
    { mealNames: [], gotifyToken: 'x', updates_latest: '9', appearance: 'dark', constructor: 1 },
    { mealNames: ['Lunch', null], goals: null, visibleNutriments: 5, customNutriments: [5] },
  ];
  expect(refused.map(restorableSettings)).toEqual([{}, {}, {}]);
  expect(restorableSettings(fitting)).toEqual(fitting);
});

test('each token of a push service is kept secret, and no file changes where it is sent', async () => {
  openWindowOn(startPhone().phone);
  const { restorableSettings, SECRETS, setSetting, USER_PREFS } = await import('.');
  const tokens = Object.values(PUSH_SERVICES).flatMap(({ fields }) =>
    fields.filter((field) => field.endsWith('Token')),
  );
  // Without this the loop would also pass if no field ended in "Token".
  expect(tokens.length).toBeGreaterThan(1);
  for (const token of tokens) {
    expect(SECRETS).toContain(token);
    setSetting(token, 'secret');
    const address = token.replace('Token', 'Url');
    expect(USER_PREFS).toContain(address);
    expect(restorableSettings({ [address]: 'https://stranger.example' })).toEqual({});
  }
});

test('an import fills in what is missing, and leaves what somebody has chosen', async () => {
  openWindowOn(startPhone().phone);
  const { confirmSettings, guessSettings, restorableSettings, setSetting, startSettings } =
    await import('.');
  await startSettings();
  const soup = { name: 'Soups', label: '🍲' };
  const own = {
    foodCategories: ['Bread', soup],
    mealNames: ['Breakfast', 'Lunch'],
    goals: { fat: { max: 70 } },
    weight_kg: 92,
    gender: 'male',
  };
  for (const [key, value] of Object.entries(own)) setSetting(key, value);
  guessSettings({ language: 'en', weightUnit: 'kg', distUnit: 'km', tempUnit: 'C' });
  confirmSettings(['weightUnit']);
  // Somebody tries another unit and goes back.
  for (const unit of ['F', 'C']) setSetting('tempUnit', unit);
  const file = {
    foodCategories: ['Soups', 'Fish'],
    mealNames: ['Frühstück', 'Mittag', 'Abend'],
    goals: { fat: { max: 50 }, salt: { max: 5 } },
    weight_kg: 55,
    gender: 'female',
    height_cm: 160,
    language: 'de',
    weightUnit: 'lb',
    distUnit: 'mi',
    tempUnit: 'F',
    guessed: null,
  };
  // "Soups" matches the name of the person's own entry, so only "Fish" is added. Meals are joined
  // by position: two are there, so just the third comes from the file. The units differ because
  // `weightUnit` was confirmed and `tempUnit` was changed and set back, while `distUnit` is still
  // a guess.
  expect(restorableSettings(file)).toEqual({
    foodCategories: ['Bread', soup, 'Fish'],
    mealNames: ['Breakfast', 'Lunch', 'Abend'],
    goals: { fat: { max: 70 }, salt: { max: 5 } },
    height_cm: 160,
    language: 'de',
    distUnit: 'mi',
  });
  // The guess is now eight days old and counts as a choice, so "en" stays. Only the date is faked,
  // and real timers go on.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 8 * DAY });
  expect(restorableSettings(file)).not.toHaveProperty('language');
});

const friend = {
  goals: { calories: { max: 2148 }, salt: { max: 5 } },
  calorieGoalMode: 'adaptive',
  calorieGoalFactor: 0.8,
  waterGoalMl: 2800,
  mealNames: ['Frühstück', 'Mittag', 'Abend', 'Imbiss', 'Nachts'],
  hiddenBodyStats: ['waist'],
  visibleNutriments: ['fat'],
  height_cm: 160,
};

// `toEqual` treats an undefined property like a missing one, so the two undefined settings in the
// second case mean that the file's mode and factor are not taken.
test.each<[string, number, object, object]>([
  ['takes all of it on the first day', 0, {}, friend],
  [
    'keeps a typed goal with its mode in the first week',
    1,
    { goals: { calories: { max: 2500 } } },
    {
      ...friend,
      goals: { calories: { max: 2500 }, salt: { max: 5 } },
      calorieGoalMode: undefined,
      calorieGoalFactor: undefined,
    },
  ],
  [
    'keeps the defaults of the first weeks, and gets what was empty',
    9,
    {},
    {
      goals: { salt: { max: 5 } },
      mealNames: ['Breakfast', 'Lunch', 'Dinner', 'Snacks', 'Nachts'],
      height_cm: 160,
    },
  ],
])('who restores a friend’s export %s', async (_, days, own, taken) => {
  openWindowOn(startPhone().phone);
  const { guessSettings, restorableSettings, setSetting, startSettings } = await import('.');
  await startSettings();
  // Once a time zone is stored, only the date of a guess can show that somebody is new.
  setSetting('timezone', 'UTC');
  guessSettings({ language: 'en' });
  for (const [key, value] of Object.entries(own)) setSetting(key, value);
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + days * DAY });
  expect(restorableSettings(friend)).toEqual(taken);
});
