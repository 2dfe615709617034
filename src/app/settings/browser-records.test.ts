// @vitest-environment jsdom
import 'fake-indexeddb/auto';
import { IDBFactory } from 'fake-indexeddb';
import { deleteDB, openDB } from 'idb';
import { beforeEach, expect, test, vi } from 'vitest';

/** Loads the modules again, as a reload of the page does. */
async function reload() {
  // The database module keeps the promise of its opening, so only a fresh copy opens again. Both
  // modules are imported after the reset and so share that copy.
  vi.resetModules();
  return { ...(await import('./browser-records')), ...(await import('./browser-database')) };
}

beforeEach(() => {
  // An empty factory keeps the databases of one test from the next.
  vi.stubGlobal('indexedDB', new IDBFactory());
  localStorage.clear();
});

test('an older browser database gets new stores and loses nothing', async () => {
  const old = await openDB('zelvora', 1, {
    upgrade(database) {
      database.createObjectStore('diary', { keyPath: 'id', autoIncrement: true });
      database.createObjectStore('attic');
    },
  });
  await old.add('diary', { dateTime: '2024-03-05T08:00:00Z', note: 'old' });
  // This connection has no `blocking` handler, so if left open it would block the upgrade to
  // version 2.
  old.close();
  const { getByIndex, getDate, openBrowserDatabase } = await reload();
  expect([...(await openBrowserDatabase()).objectStoreNames]).toContain('attic');

  vi.spyOn(console, 'log').mockImplementation(() => {});
  // The old day has no `date`, so the index misses it. The scan finds it by the start of its
  // `dateTime` and stores the date, which the next line then reads through the index.
  expect(await getDate('2024-03-05')).toMatchObject({ note: 'old', date: '2024-03-05' });
  expect(await getByIndex('diary', 'date', '2024-03-05')).toHaveLength(1);
});

test('an upgrade that another tab blocks fails, and this tab blocks none', async () => {
  const stubborn = await openDB('zelvora', 1);
  const { openBrowserDatabase } = await reload();
  await expect(openBrowserDatabase()).rejects.toThrow('Another tab');
  stubborn.close();

  // The failed opening is kept, so another attempt takes a fresh module.
  const later = await reload();
  await later.openBrowserDatabase();
  const blocked = vi.fn();
  // Deleting asks open connections to close, and `blocked` is called only if one stays open.
  await deleteDB('zelvora', { blocked });
  expect(blocked).not.toHaveBeenCalled();
});

test('a day that is saved again is replaced, and found by its date', async () => {
  const { getAllDates, getDiaryRange, saveDate } = await reload();
  await saveDate('2024-03-05', { note: 'first' });
  await saveDate('2024-03-05', { note: 'second' });
  await saveDate('2024-03-07', {});
  expect(await getDiaryRange('2024-03-01', '2024-03-06')).toMatchObject([{ note: 'second' }]);
  expect(await getAllDates()).toEqual(['2024-03-05', '2024-03-07']);
});

test('an export is restored completely, and a broken one changes nothing', async () => {
  const { add, clearAll, exportAll, getAll, importAll, searchFoods } = await reload();
  await add('foodList', { name: 'Crème Brûlée' });
  localStorage.setItem('hv_energyUnit', '"kJ"');
  localStorage.setItem('hv_updates_channel', 'dev');
  const file = JSON.parse(JSON.stringify(await exportAll()));
  await clearAll();
  expect([await getAll('foodList'), { ...localStorage }]).toEqual([
    [],
    { hv_updates_channel: 'dev' },
  ]);

  await importAll(file);
  expect(await searchFoods('brulee')).toHaveLength(1);
  expect(localStorage.getItem('hv_energyUnit')).toBe('"kJ"');
  // Null is no valid key, so `put` fails after the table was cleared, and the abort must bring the
  // food back.
  await expect(importAll({ foodList: [{ id: null }] })).rejects.toThrow();
  expect(await searchFoods('brulee')).toHaveLength(1);
});
