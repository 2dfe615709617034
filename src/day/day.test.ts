// @vitest-environment jsdom
import { get } from 'svelte/store';
import { beforeEach, expect, test, vi } from 'vitest';
import { addDays, localDateStr } from '@/domain/dates';
import { localId, serverId } from '@/domain/ids';
import { wholeDay } from '@/domain/day';
import { noChange } from '@/domain/merge-day';
import type { DiaryDay, DiaryItem, DiaryWritePayload } from '@/domain/records';

/**
 * vi.mock factories run before the imports, so what they return must be made by vi.hoisted.
 * changeDay looks at isNative on each call, so a test picks the phone or the browser path by
 * setting it here.
 */
const phone = vi.hoisted(() => ({ isNative: false }));
const backend = vi.hoisted(() => ({
  days: new Map<string, DiaryDay>(),
  used: [] as unknown[],
  getDiaryDate: async (date: string) => backend.days.get(date) ?? null,
  // Keeps exactly the day that it was sent and merges nothing, so the tests see what the client
  // wrote.
  async saveDiaryDate(date: string, day: DiaryWritePayload) {
    backend.days.set(date, { ...day, date });
    return { ...day, date };
  },
  // A use is pushed as three separate values, kind, id and date, so three uses make nine elements.
  markFoodUsed: async (...use: unknown[]) => void backend.used.push('food', ...use),
  markMealUsed: async (...use: unknown[]) => void backend.used.push('meal', ...use),
  getMeal: vi.fn(),
  setDiaryCompletion: vi.fn(),
  getActivity: vi.fn(),
  getActivitySum: vi.fn(),
  get: vi.fn(),
}));
vi.mock('@/data/api', () => ({ ZvApi: backend }));
vi.mock('@/platform/native', () => phone);
vi.mock('@/db/install', () => ({ dbInstallId: async () => 'this phone' }));
// The factors differ so that an id shows which table was asked: server id 7 becomes 700 for a
// recipe, but would become 70 for a food.
vi.mock('@/db/local-id', () => ({
  dbFindLocalId: async (table: string, id: number) => (table === 'meals' ? id * 100 : id * 10),
}));

import { settings } from '@/app/settings';
import * as day from '.';

const DAY = '2024-05-01';
const nutrition = { calories: 200 };
const itemsOf = (date: string) => backend.days.get(date)?.items ?? [];
/**
 * Writes past the code under test, so the day that is shown doesn't have these entries until it is
 * read again.
 */
const log = (...items: Partial<DiaryItem>[]) =>
  backend.days.set(DAY, wholeDay(DAY, { items: items as DiaryItem[] }));

// Loading DAY last makes it the date in the diary, which the operations use when a test passes
// none.
beforeEach(async () => {
  phone.isNative = false;
  backend.days.clear();
  backend.used = [];
  day.resetDiaryState();
  await day.loadEntry(DAY);
});

test('the start and the first screen read the day only once', async () => {
  day.resetDiaryState();
  const read = vi.spyOn(backend, 'getDiaryDate');
  const [early, shown] = await Promise.all([day.readFirstDay(), day.openDay(get(day.currentDate))]);
  expect(early).toEqual(shown);
  expect(read).toHaveBeenCalledOnce();
});

test('a food is logged to the day that was shown when it was chosen, and counts as used', async () => {
  const adding = day.addDiaryItem({ name: 'Bun', nutrition, id: serverId(3) }, 1);
  // This runs before the entry is saved. addDiaryItems takes the date before its first await, so
  // the entry still belongs to DAY.
  day.nextDay();
  await adding;
  expect(itemsOf(DAY)).toMatchObject([{ name: 'Bun', meal: 1, id: 3, food_server_id: 3 }]);
  // Uses are counted without the caller waiting for them, so they may arrive after the entry was
  // saved.
  await vi.waitFor(() => expect(backend.used).toEqual(['food', 3, DAY]));
});

test('a phone’s entries name the device or server whose food they refer to', async () => {
  phone.isNative = true;
  await day.addDiaryItem({ nutrition, id: localId(3), server_id: null }, 0, DAY);
  // A server id is enough to find this food anywhere, so the entry names no device. The one before
  // has none and needs the name of this phone, and the next one keeps the device that it came
  // with.
  await day.addDiaryItem({ nutrition, id: localId(3), food_server_id: serverId(7), is_recipe: 1 });
  await day.addDiaryItem({ nutrition, id: localId(3), food_server_id: null, food_device: 'other' });
  expect(itemsOf(DAY).map((item) => [item.food_server_id, item.food_device])).toEqual([
    [null, 'this phone'],
    [7, undefined],
    [null, 'other'],
  ]);
  // The third food belongs to another device, so the expected list has no use of it.
  await vi.waitFor(() => expect(backend.used).toEqual(['food', 3, DAY, 'meal', 700, DAY]));
});

test('several entries are saved together or not at all', async () => {
  const save = vi.spyOn(backend, 'saveDiaryDate');
  const meal = ['Oats', 'Milk', 'Plum'].map((name) => ({ name, nutrition, id: serverId(3) }));
  save.mockRejectedValueOnce(new Error('Not now'));
  await expect(day.addDiaryItems(meal, 2, DAY)).rejects.toThrow('Not now');
  // Uses are counted only after changeDay has resolved, so a failed save leaves none behind.
  expect([itemsOf(DAY), backend.used]).toEqual([[], []]);

  await day.addDiaryItems(meal, 2, DAY);
  // One call failed and one stored all three. Saving each entry by itself would make more calls.
  expect(save).toHaveBeenCalledTimes(2);
  expect(itemsOf(DAY).map(({ name, meal }) => [name, meal])).toEqual([
    ['Oats', 2],
    ['Milk', 2],
    ['Plum', 2],
  ]);
  // The three foods share the id 3, so only the uuid tells their entries apart.
  expect(new Set(itemsOf(DAY).map(({ uuid }) => uuid)).size).toBe(3);
  await vi.waitFor(() => expect(backend.used).toHaveLength(9));
});

test('entries that replace another one take its place and time', async () => {
  const addedAt = '2024-05-01T07:00:00.000Z';
  log({ uuid: 'egg', addedAt }, { uuid: 'tea' });
  const scramble = ['Tofu', 'Leek'].map((name) => ({ name, nutrition }));
  await day.addDiaryItems(scramble, 2, DAY, 'egg');
  // The tea was logged without a name, so its uuid stands in for it.
  expect(itemsOf(DAY).map(({ name, uuid }) => name || uuid)).toEqual(['Tofu', 'Leek', 'tea']);
  expect(itemsOf(DAY)[1]).toMatchObject({ addedAt, meal: 2 });
  // The egg is gone by now. The bun is added all the same, which makes four entries, so a replaced
  // entry that was deleted meanwhile loses nothing.
  await day.addDiaryItem({ name: 'Bun', nutrition }, 2, DAY, 'egg');
  expect(itemsOf(DAY)).toHaveLength(4);
});

test('a copied entry keeps its food, and doesn’t count as using it again', async () => {
  const slices = { name: 'Bread', id: serverId(3), food_server_id: serverId(3), nutrition };
  log({ uuid: 'a', ...slices });
  await day.copyDiaryItems(itemsOf(DAY), 1, '2024-05-02');
  expect(itemsOf('2024-05-02')).toMatchObject([{ ...slices, meal: 1 }]);
  expect(itemsOf('2024-05-02')[0]!.uuid).not.toBe('a');
  expect(backend.used).toEqual([]);
});

test('a logged recipe can be split into its ingredients', async () => {
  const stew = { uuid: 'a', name: 'Stew', nutrition, portion: 100, id: serverId(5), is_recipe: 1 };
  log(stew);
  const entry = itemsOf(DAY)[0]!;
  backend.getMeal.mockRejectedValueOnce(new Error('Gone'));
  expect(await day.splitRecipeItem(entry)).toBe(false);
  // Without ingredients of its own and without the recipe mark, the entry is turned down before
  // getMeal is called.
  expect(await day.splitRecipeItem({ ...entry, is_recipe: 0 })).toBe(false);

  const items = [{ name: 'Beef', portion: 200, nutrition: { calories: 400 } }];
  // The recipe makes 200 and the entry has 100 of it, so each ingredient is halved: 200 of beef
  // with 400 calories becomes 100 with 200.
  backend.getMeal.mockResolvedValueOnce({ items, portion: 200 });
  expect(await day.splitRecipeItem(entry)).toBe(true);
  expect(itemsOf(DAY)[0]).toMatchObject({
    _splitItems: [{ name: 'Beef', portion: 100, nutrition }],
  });
  // The entry has its ingredients now. Splitting it again would throw away changes made to them,
  // so it returns false.
  expect(await day.splitRecipeItem(itemsOf(DAY)[0]!)).toBe(false);
});

test('copying, moving and clearing a meal use its entries at that moment', async () => {
  log({ uuid: 'a', meal: 0 }, { uuid: 'b', meal: 0 }, { uuid: 'c', meal: 1 });
  expect(await day.copyMealToDate(0, '2024-05-02', 2)).toBe(2);
  const copies = itemsOf('2024-05-02');
  expect(copies.map(({ meal }) => meal)).toEqual([2, 2]);
  // Two copies and three originals give five different uuids.
  expect(new Set([...copies, ...itemsOf(DAY)].map(({ uuid }) => uuid)).size).toBe(5);

  expect(await day.moveMealItems(0, 1)).toBe(2);
  // The count comes from the day as the edit finds it, and the first move has left meal 0 empty.
  expect(await day.moveMealItems(0, 1)).toBe(0);
  expect(await day.clearMealItems(1)).toBe(3);
  expect(itemsOf(DAY)).toEqual([]);
});

test('a completed day shows at once, and is undone if saving fails', async () => {
  const heard = vi.fn();
  const stop = day.onDaySaved(heard);
  const marked = () => !!get(day.currentEntry)!.completed_at;
  backend.setDiaryCompletion.mockRejectedValueOnce(new Error('Offline'));
  // Not awaited on purpose: the mark must be visible before the backend has answered.
  const failing = day.setDayCompletion(DAY, true);
  expect(marked()).toBe(true);
  await expect(failing).rejects.toThrow('Offline');
  expect(marked()).toBe(false);

  backend.setDiaryCompletion.mockResolvedValueOnce({ completed_at: 'noon' });
  // The backend's time replaces the one that the client had shown in the meantime.
  expect(await day.setDayCompletion(DAY, true)).toBe('noon');
  expect(get(day.currentEntry)!.completed_at).toBe('noon');
  // The week and the statistics get the saved day, too.
  expect(heard.mock.calls).toEqual([
    [expect.objectContaining({ date: DAY, completed_at: 'noon' })],
  ]);
  stop();
});

test('a day that is known only in part isn’t used for totals', async () => {
  const heard = vi.fn();
  const stop = day.onDaySaved(heard);
  const partial = {
    ...noChange(),
    ...wholeDay(DAY, { _unread: true }),
    notes: '',
  };
  // The save succeeds, but its answer is marked as unread. The edit must resolve as usual while
  // the listeners hear nothing.
  vi.spyOn(backend, 'saveDiaryDate').mockResolvedValueOnce(partial);
  await day.saveDiaryNote('Offline', DAY);
  expect(heard).not.toHaveBeenCalled();
  await day.saveDiaryNote('Online', DAY);
  expect(heard).toHaveBeenCalledOnce();
  stop();
});

test('of two loads of exercise the later one counts, and a failure is reported', async () => {
  const sum = { manual: 0, wearable: 300, effective: 300, policy: 'additive' };
  let answer = (_: unknown) => {};
  // The first load hangs until answer is called, which happens after the second one has finished.
  // Its entry with id 1 must not replace id 2.
  backend.getActivity.mockReturnValueOnce(new Promise((resolve) => (answer = resolve)));
  backend.getActivity.mockResolvedValueOnce([{ id: 2 }]);
  backend.getActivitySum.mockResolvedValue(sum);
  const first = day.loadActivity(DAY);
  await day.loadActivity(DAY);
  answer([{ id: 1 }]);
  await first;
  expect([get(day.dayActivity), get(day.activitySummary)]).toEqual([[{ id: 2 }], sum]);

  // If only the sum fails, the exercise is emptied too, so that no list stands beside a total that
  // doesn't belong to it.
  backend.getActivitySum.mockRejectedValueOnce(new Error('Offline'));
  await day.loadActivity(DAY);
  expect([get(day.dayActivity), get(day.activitySummary).effective]).toEqual([[], 0]);
  expect(get(day.activityLoadError)).toBe(true);
  backend.getActivity.mockResolvedValueOnce([]);
  await day.loadActivity(DAY);
  expect(get(day.activityLoadError)).toBe(false);
});

test('burned energy isn’t shown on another day', async () => {
  const seen: (number | null)[] = [];
  const stop = day.dayExpenditure.subscribe((kcal) => seen.push(kcal));
  // These answers are used in order: one for each of the two days in dynamic mode, then one for
  // adaptive mode.
  backend.get.mockResolvedValueOnce({ calories_out: 2500 });
  backend.get.mockResolvedValueOnce({ calories_out: -1 });
  backend.get.mockResolvedValueOnce({ ready: true, tdee: 2100 });
  settings.calorieGoalMode.set('dynamic');
  await vi.waitFor(() => expect(seen.at(-1)).toBe(2500));
  await day.loadEntry('2024-05-02');
  // Checked without waiting, because the 2500 of DAY must be gone as soon as the other day is
  // open.
  expect(seen.at(-1)).toBeNull();
  settings.calorieGoalMode.set('adaptive');
  await vi.waitFor(() => expect(seen.at(-1)).toBe(2100));
  // What was learnt is new on the next day, also where the diary stays open.
  const evening = localDateStr(new Date());
  // Only Date is faked. Real timers keep running, so waitFor can go on polling.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(`${addDays(evening, 1)}T08:00`) });
  backend.get.mockResolvedValueOnce({ ready: true, tdee: 2150 });
  document.dispatchEvent(new Event('visibilitychange'));
  await vi.waitFor(() => expect(seen.at(-1)).toBe(2150));
  vi.useRealTimers();
  // Dynamic mode asks for the day in the diary, but adaptive mode for today, although the diary
  // still shows 2 May.
  expect(backend.get.mock.calls.flat()).toEqual([
    `/api/wellness/calories-out?date=${DAY}`,
    '/api/wellness/calories-out?date=2024-05-02',
    `/api/goals/adaptive-tdee?date=${evening}`,
    `/api/goals/adaptive-tdee?date=${addDays(evening, 1)}`,
  ]);
  stop();
});

test('words of a closed page are added late, but never to a note that was changed since', async () => {
  const made = '2024-05-01T10:00:00.000Z';
  const noted = { notes: 'Ran far', notes_updated_at: '2024-05-01T09:00:00.000Z' };
  backend.days.set(DAY, wholeDay(DAY, noted));
  // The words are from 10:00 and the note from 09:00, so they go on a new line below it. Further
  // down the note is from 11:00, later than the words, and stays as it is.
  await day.addToDiaryNote('Slept well', '', DAY, made);
  expect(backend.days.get(DAY)?.notes).toBe('Ran far\nSlept well');
  const changed = { notes: 'Ran', notes_updated_at: '2024-05-01T11:00:00.000Z' };
  backend.days.set(DAY, wholeDay(DAY, changed));
  await day.addToDiaryNote('Slept well', '', DAY, made);
  expect(backend.days.get(DAY)?.notes).toBe('Ran');
});

test('a value that one screen passes to the next is read only once', () => {
  day.passToNextScreen({ lastMealAdded: 2, foodStore: 'meals' });
  expect([
    day.takeFromLastScreen('lastMealAdded'),
    day.takeFromLastScreen('lastMealAdded'),
  ]).toEqual([2, null]);
  // Clearing brings back the default list, so the passed 'meals' doesn't stick to the next visit.
  day.clearFoodEditorState();
  expect(get(day.editorState).foodStore).toBe('foodList');
});
