/*
 * Checks how databases of earlier versions are updated, on a simulated phone. Each test first
 * fills the database file with plain SQL and only then imports the database module, because its
 * first read has to find the old tables. After a restart the module is imported again, which shows
 * what a second start does to data that is already up to date.
 */
import { DatabaseSync } from '@photostructure/sqlite';
import { expect, test, vi } from 'vitest';
import { startPhone, type TestPhone } from '../../dev/phone/in-process';

/**
 * Opens the same file beside the app's own connection, so old tables can be written and raw rows
 * read without the app's code in between.
 */
const raw = ({ phone }: TestPhone) => new DatabaseSync(phone.sqlite.file('zelvora_local'));

/** The tables of the first version that lacked something. */
const FIRST_VERSION = `
CREATE TABLE foods (id INTEGER PRIMARY KEY AUTOINCREMENT, server_id INTEGER, user_id INTEGER DEFAULT 1,
  name TEXT NOT NULL, brand TEXT, nutrition TEXT DEFAULT '{}', portion REAL DEFAULT 100, unit TEXT,
  img_url TEXT, notes TEXT, category TEXT, barcode TEXT, visibility TEXT NOT NULL DEFAULT 'private',
  source_id INTEGER, created_at TEXT, updated_at TEXT, deleted_at TEXT, sync_status TEXT);
CREATE TABLE meals (id INTEGER PRIMARY KEY AUTOINCREMENT, server_id INTEGER, user_id INTEGER DEFAULT 1,
  name TEXT NOT NULL, nutrition TEXT, items TEXT, img_url TEXT, notes TEXT, is_recipe INTEGER,
  portion REAL, unit TEXT, visibility TEXT NOT NULL DEFAULT 'private', source_id INTEGER,
  created_at TEXT, updated_at TEXT, deleted_at TEXT, sync_status TEXT);
CREATE TABLE diary (id INTEGER PRIMARY KEY AUTOINCREMENT, server_id INTEGER, user_id INTEGER DEFAULT 1,
  date TEXT NOT NULL, items TEXT DEFAULT '[]', body_stats TEXT DEFAULT '{}', water TEXT DEFAULT '[]',
  notes TEXT, updated_at TEXT, deleted_at TEXT, sync_status TEXT, UNIQUE(date, user_id));
CREATE TABLE wellness_data (id INTEGER PRIMARY KEY AUTOINCREMENT, user_id INTEGER DEFAULT 1,
  date TEXT NOT NULL, source TEXT NOT NULL, metric_type TEXT NOT NULL, value REAL, metadata TEXT,
  synced_at TEXT, UNIQUE(user_id, date, source, metric_type));
INSERT INTO foods (name, nutrition, created_at) VALUES
  ('Ham', '{"sodium":1000}', '1'), ('Bread', '{"salt":1.25}', '2'), ('Soup', '{"salt":1,"sodium":9}', '3'),
  ('Guess', '{"sodium":4,"_derived":{"sodium":true}}', '4'), ('Broken', '{"sodium":', '5');
INSERT INTO diary (date, items, notes, updated_at, sync_status) VALUES ('2024-01-01',
  '[{"uuid":"a","name":"Ham","nutrition":{"fat":1},"created_at":"2023-12-31 20:15:00","_splitItems":
    [{"name":"x","food_device":"d","nutrition":{},"created_at":"2023-12-31 20:16:00"}]}]',
  'salty', '2024-01-01 08:00:00', 'pending');
INSERT INTO wellness_data (date, source, metric_type, value) VALUES
  ('2024-01-01', 'health_connect', 'vo2_max', 0), ('2024-01-01', 'health_connect', 'steps', 0);
`;

test('a database of the first version is updated once', async () => {
  // The migration logs how many rows it has completed, here for Ham and Bread.
  vi.spyOn(console, 'log').mockImplementation(() => {});
  const phone = startPhone();
  raw(phone).exec(FIRST_VERSION);

  const { dbGetFoods, dbGetDiaryDate, dbGetWellness, dbGetPendingIds } = await import('.');
  // The newest come first, so this is the reverse of the insertion. Broken JSON reads as an empty
  // object. Guess already has a derived value and Soup has both values, so neither changes. Bread
  // gets 1.25 * 400 = 500 mg of sodium, and Ham 1000 / 400 = 2.5 g of salt.
  expect((await dbGetFoods()).map(({ nutrition }) => nutrition)).toEqual([
    {},
    { sodium: 4, _derived: { sodium: true } },
    { salt: 1, sodium: 9 },
    { salt: 1.25, sodium: 500, _derived: { sodium: true } },
    { sodium: 1000, salt: 2.5, _derived: { salt: true } },
  ]);
  const day = await dbGetDiaryDate('2024-01-01');
  // The old table had no time for the notes, so they take that of their row. The row was pending,
  // so its notes count as unsent.
  expect(day).toMatchObject({ notes_updated_at: '2024-01-01 08:00:00', unsent: { notes: true } });
  expect(day!.items).toMatchObject([{ uuid: 'a', _splitItems: [{ name: 'x', food_device: 'd' }] }]);
  // `toMatchObject` ignores surplus fields, so only a search in the text shows that the time is
  // gone from the entry and from its ingredient.
  expect(JSON.stringify(day!.items)).not.toContain('created_at');
  // Zero steps are a possible reading, but a `vo2_max` of 0 is not, so just that row is deleted.
  expect((await dbGetWellness('2024-01-01', '2024-01-01')).map((one) => one.metric_type)).toEqual([
    'steps',
  ]);
  expect((await dbGetPendingIds()).wellness_data).toHaveLength(1);

  // Includes the table definitions and `sync_meta`, so a column added twice or a mark written anew
  // would show as well as a changed row.
  const everything = () => {
    const database = raw(phone);
    const tables = database.prepare('SELECT name, sql FROM sqlite_master ORDER BY name').all();
    const rows = ['foods', 'diary', 'wellness_data', 'sync_meta'].map((table) =>
      database.prepare(`SELECT * FROM ${table}`).all(),
    );
    database.close();
    return JSON.stringify([tables, rows]);
  };
  const before = everything();
  // The second start must leave everything as it was. A step that lacks its mark or its condition
  // would make the texts differ.
  phone.restart();
  await (await import('.')).dbGetFoods();
  expect(everything()).toBe(before);
});

test('after an update a phone pulls everything once, and remembers what it has heard', async () => {
  const phone = startPhone();
  const told = '2026-03-05T12:00:00.000+00:00';
  // There is a sync time but no mark of the step that clears it, as on a phone that synced before
  // the update.
  raw(phone).exec(`CREATE TABLE sync_meta (key TEXT PRIMARY KEY, value TEXT);
    INSERT INTO sync_meta VALUES ('last_sync_at', '${told}')`);
  const { getMeta, setMeta } = await import('.');
  expect(await getMeta('last_sync_at')).toBeNull();
  expect(JSON.parse((await getMeta('server_heard'))!)).toEqual({ start: '', heard: told });
  // Stands for the end of the full pull. The mark set at the first start must now protect this
  // time, or each start would pull everything again.
  await setMeta('last_sync_at', told);
  phone.restart();
  expect(await (await import('.')).getMeta('last_sync_at')).toBe(told);
});
