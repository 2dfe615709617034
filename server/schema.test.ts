/*
 * Checks that databases made by earlier versions can be opened and updated without loss. Each test
 * that needs a database works in a temporary folder of its own. The tests of updates build an old
 * database by running only the first scripts of `versions` and setting `user_version` to their
 * number. `openDatabase` then has to run the rest, and the result is read through `Sql`.
 */
import { DatabaseSync } from '@photostructure/sqlite';
import { createHash } from 'node:crypto';
import { mkdtemp, readdir, readFile, rm, stat, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { openDatabase, Sql } from './database';
import { blankDay, Days } from './days';
import { versions } from './schema';

/**
 * Sorting by name makes the result independent of the order in which the scripts created things.
 */
const SCHEMA = "SELECT name, sql FROM sqlite_master WHERE name NOT LIKE 'sqlite%' ORDER BY name";

/**
 * The digest of each script in `schema.ts`. Add the one of a new script, which the failed test shows.
 * If another one differs, undo the change of that script: servers that have run it never do so again.
 */
const DIGESTS = [
  'ba01cd65e2b3',
  '739eb208d593',
  '65145ace5f7f',
  '55e22390a2f0',
  '6b0e3a2cb0a3',
  'ae398c45ecdc',
  '2fbf565fa8ad',
  'ff5d3e10c4f6',
  '55fc02ea966f',
  '6f1438758dcc',
  '03960dd2f520',
  'c3e56acc2186',
  'b393c5968df4',
  '9375d7bc389d',
];

test('scripts that people’s databases were made by stay as they are', () => {
  const digest = (script: string) => createHash('sha256').update(script).digest('hex').slice(0, 12);
  expect(versions.map(digest)).toEqual(DIGESTS);
});

test('the diary has a column for each part of a day, which is blank at first', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'zelvora-'));
  const sql = new Sql(openDatabase(folder));
  // Saving an empty change creates the row, so what comes back are the defaults of the columns. A
  // part of `blankDay` without a column would be absent here.
  const day = new Days(sql).save(0, '2026-03-05', {}, { now: 1, behind: 0 });
  expect(day).toMatchObject(blankDay('2026-03-05'));
  sql.database.close();
  await rm(folder, { recursive: true });
});

test('a database of any earlier version is updated and private, and its people can still sign in', async () => {
  const shapes = new Set<string>();
  // `count` is the number of scripts that the old database has already run. With 14 scripts it
  // goes from 0, an empty file, to 13, where only the last one is still to run.
  for (const count of versions.keys()) {
    const folder = await mkdtemp(join(tmpdir(), 'zelvora-'));
    const old = new DatabaseSync(join(folder, 'server.db'));
    old.exec(versions.slice(0, count).join(''));
    // With no script run there is no `accounts` table yet, so nothing can be inserted.
    if (count)
      old.exec(`PRAGMA user_version = ${count};
        INSERT INTO accounts (username, role, created_at) VALUES ('Ada', 'admin', 'May');
        INSERT INTO sign_in_providers (display_name, issuer_url, client_id) VALUES ('', '', '');
        INSERT INTO sign_in_links (provider, subject, account) VALUES (1, 'ada', 1);`);
    old.close();
    const sql = new Sql(openDatabase(folder));
    // The mask keeps the permissions of the group and of others: 0o600 gives 0, but 0o644 would
    // give 0o044. The name is compared too, so that a failure shows which file it was.
    for (const file of await readdir(folder))
      expect([file, (await stat(join(folder, file))).mode & 0o077]).toEqual([file, 0]);
    shapes.add(JSON.stringify(sql.all(SCHEMA)));
    // The join goes through the view `administrators`, so it also shows that Ada's account has
    // kept its role and its id.
    const links = sql.all(
      'SELECT subject FROM sign_in_links JOIN administrators AS one ON one.id = account',
    );
    expect(links).toEqual(count ? [{ subject: 'ada' }] : []);
    sql.database.close();
    await rm(folder, { recursive: true });
  }
  // A set keeps equal texts once. One entry means that all starting points have led to the same
  // schema.
  expect(shapes.size).toBe(1);
});

test('a damaged or newer database is left as it is, and an error says what to do', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'zelvora-'));
  const file = join(folder, 'server.db');
  await writeFile(file, 'Porridge. '.repeat(1000));
  expect(() => openDatabase(folder)).toThrow(`${file} is damaged. Move it away`);
  expect(String(await readFile(file))).toMatch(/^Porridge/);
  await rm(file);
  const newer = new DatabaseSync(file);
  newer.exec(`PRAGMA user_version = ${versions.length + 1}`);
  newer.close();
  expect(() => openDatabase(folder)).toThrow('by a newer Zelvora');
  await rm(folder, { recursive: true });
});

test('a meal copied from somebody else no longer refers to that person’s foods', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'zelvora-'));
  const old = new DatabaseSync(join(folder, 'server.db'));
  // Finds the script under test by its text, at index 9. So the nine scripts before it are run
  // here, and `user_version` becomes 9.
  const before = versions.findIndex((version) => version.includes('VIEW ingredients'));
  old.exec(versions.slice(0, before).join(''));
  const row = (table: string, owner: number, record: object) =>
    old.exec(`INSERT INTO ${table} (owner, record, created_at, updated_at, changed_at)
      VALUES (${owner}, '${JSON.stringify(record)}', '', 1, 1)`);
  // The script raises the clock by one and stamps the meals that it changes with the result, here
  // 8. The rows above start with 1, so the two can be told apart.
  old.exec('UPDATE clock SET at = 7');
  for (const owner of [1, 2]) row('foods', owner, { name: 'Oats' });
  // The loop above gave food 1 to owner 1 and food 2 to owner 2. For the meals of owner 2, an item
  // with id 2 is their own, and id 99 belongs to nobody.
  const own = { name: 'Own', id: 2, portion: 1 };
  const gone = { name: 'Gone', id: 99 };
  row('meals', 2, { name: 'Copied', items: [{ ...own, id: 1, food_server_id: 1 }, own, gone] });
  row('meals', 2, { name: 'Own', items: [own] });
  old.exec(`PRAGMA user_version = ${before}`);
  old.close();

  const sql = new Sql(openDatabase(folder));
  const meals = sql.all<{ record: string; changed_at: number }>('SELECT * FROM meals');
  const { id: _, ...free } = own;
  // Only the item that pointed to food 1 loses its ids, and it keeps its name and portion. The
  // reference to the absent food 99 stays, because no other person owns it.
  expect(meals.map(({ record }) => JSON.parse(record).items)).toEqual([[free, own, gone], [own]]);
  // Phones fetch what has changed.
  const { at } = sql.get<{ at: number }>('SELECT at FROM clock')!;
  expect(meals.map(({ changed_at }) => changed_at)).toEqual([at, 1]);
  sql.database.close();
  await rm(folder, { recursive: true });
});
