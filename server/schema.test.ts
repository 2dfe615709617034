import { DatabaseSync } from '@photostructure/sqlite';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { openDatabase, Sql } from './database';
import { versions } from './schema';

const SCHEMA = "SELECT name, sql FROM sqlite_master WHERE name NOT LIKE 'sqlite%' ORDER BY name";

test('a database of any earlier version takes today’s shape, and its people still get in', async () => {
  const shapes = new Set<string>();
  for (const count of versions.keys()) {
    const folder = await mkdtemp(join(tmpdir(), 'zelvora-'));
    const old = new DatabaseSync(join(folder, 'server.db'));
    old.exec(versions.slice(0, count).join(''));
    if (count)
      old.exec(`PRAGMA user_version = ${count};
        INSERT INTO accounts (username, role, created_at) VALUES ('Ada', 'admin', 'May');
        INSERT INTO sign_in_providers (display_name, issuer_url, client_id) VALUES ('', '', '');
        INSERT INTO sign_in_links (provider, subject, account) VALUES (1, 'ada', 1);`);
    old.close();
    const sql = new Sql(openDatabase(folder));
    shapes.add(JSON.stringify(sql.all(SCHEMA)));
    const links = sql.all(
      'SELECT subject FROM sign_in_links JOIN administrators AS one ON one.id = account',
    );
    expect(links).toEqual(count ? [{ subject: 'ada' }] : []);
    sql.database.close();
    await rm(folder, { recursive: true });
  }
  expect(shapes.size).toBe(1);
});
