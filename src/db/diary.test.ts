/*
 * Checks how diary days are saved, merged, protected from outdated writes and completed with food
 * data. Each test works through the public functions of the database on a newly started phone. The
 * later tests follow a food from its creation on this phone until the server has given it an id,
 * because entries refer to it differently before and after.
 */
import { expect, test } from 'vitest';
import { localId, serverId } from '@/domain/ids';
import type { DiaryItem } from '@/domain/records';
import { startPhone } from '../../dev/phone/in-process';

const DATE = '2026-03-05';
const start = () => {
  // The phone must be started before the database modules are imported.
  startPhone();
  return import('.');
};
const entry = (uuid: string, more: Partial<DiaryItem> = {}): DiaryItem => ({
  uuid,
  meal: 0,
  name: 'Oats',
  nutrition: { calories: 1 },
  ...more,
});

test('saving a day keeps its marks, and notices whether the note has changed', async () => {
  const { dbSaveDiaryDate, dbSetDiaryCompletion, dbSetMealCompletion, dbGetAllDiary } =
    await start();
  // Of the meals 5 and 40 only 5 is kept. The note differs from the missing one before, so it
  // counts as unsent.
  const first = await dbSaveDiaryDate(DATE, { notes: 'x', completed_meals: [5, 40] });
  expect(first).toMatchObject({ notes: 'x', completed_meals: [5], unsent: { notes: true } });
  const at = await dbSetDiaryCompletion(DATE, true);
  // Marking a complete day again returns the first time instead of a new one.
  expect(await dbSetDiaryCompletion(DATE, true)).toBe(at);
  expect(await dbSetMealCompletion(DATE, 1, true)).toEqual([1, 5]);

  // This save names no marks, so those of the stored row remain. The note is the same, so its time
  // stays too.
  const again = await dbSaveDiaryDate(DATE, { notes: 'x', items: [entry('a')] });
  const { notes_updated_at } = first;
  expect(again).toMatchObject({ completed_at: at, completed_meals: [1, 5], notes_updated_at });
  // A note of nothing but white space counts as removed. That is a change from 'x', so it gets a
  // later time.
  const blank = await dbSaveDiaryDate(DATE, { notes: ' \n' });
  expect(blank.notes).toBe('');
  expect(blank.notes_updated_at! > notes_updated_at!).toBe(true);
  // Removing a mark from a day that was never saved still creates its row, which is why the list
  // below has two days.
  expect(await dbSetDiaryCompletion('2026-03-06', false)).toBeNull();
  expect((await dbGetAllDiary()).map(({ date }) => date)).toEqual(['2026-03-06', DATE]);
});

test('a day that has changed since it was read isn’t overwritten', async () => {
  const { dbSaveDiaryDate, dbUpsertDiaryFromServer, dbGetDiaryDate } = await start();
  const { DayChanged } = await import('@/domain/day');
  // An empty `made_from` says that the day didn't exist when it was read. Its missing `updated_at`
  // matches the missing row, so the first save passes.
  const made_from = await dbSaveDiaryDate(DATE, { made_from: {} });
  await dbSaveDiaryDate(DATE, { made_from, notes: 'mine' });
  // `made_from` is now one save behind, because the note 'mine' has changed `updated_at`.
  const mine = { made_from, notes: 'old' };
  await expect(dbSaveDiaryDate(DATE, mine)).rejects.toThrow(DayChanged);
  await dbUpsertDiaryFromServer([{ date: '2026-03-06', notes: 'theirs', updated_at: 'now' }]);
  // The day has arrived from the server meanwhile, so the claim that it doesn't exist is refused.
  await expect(dbSaveDiaryDate('2026-03-06', { made_from: {} })).rejects.toThrow(DayChanged);
  expect((await dbGetDiaryDate(DATE))!.notes).toBe('mine');
});

test('a deletion is sent to the server, unless it was undone', async () => {
  const { dbSaveDiaryDate, dbGetPendingChanges } = await start();
  // The empty string and the number are no usable ids, so only 'a' is noted as deleted.
  const deleted = { items: ['a', '', 3 as never], water: ['w'] };
  await dbSaveDiaryDate(DATE, { items: [entry('b')], deleted_uuids: deleted });
  expect((await dbGetPendingChanges({})).tombstones).toEqual({
    [DATE]: { items: ['a'], water: ['w'] },
  });
  // Entry 'a' is part of the day again, so its deletion is withdrawn. The deletion of 'w' isn't
  // affected.
  await dbSaveDiaryDate(DATE, { items: [entry('b'), entry('a')] });
  expect((await dbGetPendingChanges({})).tombstones).toEqual({
    [DATE]: { items: [], water: ['w'] },
  });
});

test('entries show the current data of their food', async () => {
  const db = await start();
  const device = await db.dbInstallId();
  await db.dbUpsertFromServer('foods', [
    {
      id: serverId(70),
      name: 'Milk',
      img_url: 'milk.jpg',
      nutrition_basis: 'ml',
      density_g_ml: 1.03,
    },
  ]);
  const oats = await db.dbCreateFood({
    name: 'Oats',
    brand: 'Mill',
    nutrition: {},
    imgUrl: 'oats.jpg',
    alt_units: [{ abbr: 'cup', grams: 80 }],
  });
  const { id } = await db.dbCreateMeal({
    name: 'Stew',
    nutrition: {},
    items: [],
    imgUrl: 'stew.jpg',
  });
  const unsent = { id: oats.id, food_server_id: null };
  const cups = [{ abbr: 'cup', grams: 80 }];
  // Each case has a name that serves as uuid, the entry, the expected picture and the expected
  // units. Pictures need a matching name, but units follow the reference to the food. So the
  // renamed own food loses the picture and keeps its cups. The first case also carries the local
  // id of the oats, to show that the server's id wins.
  const cases: [string, Partial<DiaryItem>, string, object?][] = [
    ['server food', { name: 'Milk', food_server_id: serverId(70), id: oats.id }, 'milk.jpg'],
    ['own food', { ...unsent, food_device: device }, 'oats.jpg', cups],
    ['own food, renamed since', { ...unsent, food_device: device, name: 'Muesli' }, '', cups],
    ['food of another phone', { ...unsent, food_device: 'other', name: 'Rye' }, ''],
    ['no device, same name', { ...unsent, name: ' OATS ' }, 'oats.jpg', cups],
    ['no device, other name', { ...unsent, name: 'Rye' }, ''],
    ['recipe', { name: 'stew', is_recipe: 1, id }, 'stew.jpg'],
    ['no picture in the catalogue', { name: 'Tea', imgUrl: 'own.jpg' }, 'own.jpg'],
  ];
  const items = cases.map(([uuid, item]) => entry(uuid, item));
  const day = await db.dbSaveDiaryDate(DATE, { items });
  expect(day.items.map((item) => [item.uuid, item.imgUrl, item.alt_units])).toEqual(
    cases.map(([uuid, , picture, units]) => [uuid, picture, units]),
  );
  expect(day.items[0]).toMatchObject({ nutrition_basis: 'ml', density_g_ml: 1.03 });
  // Entry 1 had units in the saved day above. They are missing here because they are added on
  // reading and not stored.
  expect((await db.dbGetAllDiary())[0]!.items[1]).not.toHaveProperty('alt_units');
});

test('entries get the server’s id of a food that was made on this phone', async () => {
  const db = await start();
  const device = await db.dbInstallId();
  const { id } = await db.dbCreateFood({ name: 'Oats', nutrition: {} });
  const unsent = { id, food_server_id: null };
  // The entries share one local id, but it means this phone's oats only if the device matches or,
  // without a device, the name does. So 'other phone' and 'early, other name' must stay without a
  // server id.
  const items = [
    entry('own', { ...unsent, food_device: device, name: 'Muesli' }),
    entry('other phone', { ...unsent, food_device: 'other' }),
    entry('early', { ...unsent, name: ' oats' }),
    entry('early, other name', { ...unsent, name: 'Rye' }),
    entry('split', { _splitItems: [{ ...unsent, food_device: device, name: 'x', nutrition: {} }] }),
  ];
  await db.dbSaveDiaryDate(DATE, { items });
  await db.dbCreateMeal({
    name: 'Bowl',
    nutrition: {},
    items: [{ id, name: 'Oats', nutrition: {}, server_id: null }],
  });
  const pushed = { table: 'foods' as const, localId: localId(id), serverId: serverId(70) };
  // Nothing is linked while the food's own row doesn't have the server's id yet.
  expect(await db.dbLinkDiaryItems([pushed])).toBe(0);

  const { foods } = await db.dbGetPendingChanges(await db.dbGetPendingIds());
  await db.dbMarkSynced(
    'foods',
    foods.map((row) => ({ ...row, server_id: serverId(70) })),
  );
  // The result is 2 although four references get the id: three in the day and one in the meal.
  expect(await db.dbLinkDiaryItems([pushed])).toBe(2);
  const [day] = await db.dbGetAllDiary();
  // The last value is undefined because a split entry has no food of its own. Its part gets the id
  // instead.
  expect(day!.items.map((item) => item.food_server_id)).toEqual([70, null, 70, null, undefined]);
  // The device was only needed to interpret the local id.
  expect(day!.items[0]).not.toHaveProperty('food_device');
  expect(day!.items[4]!._splitItems).toMatchObject([{ food_server_id: 70 }]);
  expect((await db.dbGetMeals())[0]!.items).toMatchObject([{ food_server_id: 70 }]);

  // On another server this id belongs to another food.
  await db.dbKeepForNewServer();
  // The entry goes back to its local id and device, so that it can be linked again later.
  const [kept] = await db.dbGetAllDiary();
  expect(kept!.items[0]).toMatchObject({ ...unsent, food_device: device });
});
