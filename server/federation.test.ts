import { DatabaseSync } from '@photostructure/sqlite';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { addDays, localDateStr } from '@/domain/dates';
import type { FoodDraft } from '@/domain/records';
import { WEBHOOK_SECRET } from '../dev/services/receiver';
import { goBack } from './backups/go-back';
import { openDatabase, Sql } from './database';
import { pushed } from '../tests/support/pushed';
import { Client, serve } from '../tests/support/serve';
import { signatureHeaders } from './webhooks';

let server: Awaited<ReturnType<typeof serve>>;
let ada: Client;
beforeEach(async () => {
  vi.stubEnv('WEBHOOKS_ENABLED', '1');
  server = await serve();
  ada = await server.signUp('Ada');
});
afterEach(async () => {
  vi.unstubAllEnvs();
  await server.stop();
});

const today = localDateStr(new Date());
const food = (uuid: string, proteins = 0) => ({
  uuid,
  meal: 1,
  name: 'Apple',
  nutrition: { calories: 50, proteins },
});

/** Changes the database directly, as any program on the server's machine could. */
function change(text: string) {
  const database = new DatabaseSync(join(server.folder, 'server.db'));
  database.exec(text);
  database.close();
}

async function tokenFor(...scopes: string[]) {
  const { raw, token } = await ada.post('/admin/api-tokens', { name: 'Dashboard', scopes });
  const program = new Client(ada.url, { Authorization: `Bearer ${raw}` });
  const status = async (path: string) => (await program.send('GET', path)).status;
  return { id: token.id, program, status };
}

test('a token gives access only to its scopes, and only while its owner is an administrator', async () => {
  const { id, status } = await tokenFor('read:foods');
  const paths = ['/v1/foods', `/v1/diary/${today}`, '/foods', '/admin/api-tokens', '/v1'];
  expect(await Promise.all(paths.map(status))).toEqual([200, 403, 401, 401, 404]);
  expect((await ada.send('GET', '/v1/foods')).status).toBe(401);
  const ben = await server.signUp('Ben');
  expect((await ben.send('GET', '/admin/api-tokens')).status).toBe(403);
  expect((await ada.get('/admin/api-tokens')).tokens).toMatchObject([
    { name: 'Dashboard', scopes: ['read:foods'], last_used_at: expect.any(String) },
  ]);

  await ada.del(`/admin/api-tokens/${id}`);
  expect(await status('/v1/foods')).toBe(401);
  const other = await tokenFor('read:foods');
  change("UPDATE accounts SET role = 'user'; UPDATE accounts SET role = 'admin';");
  expect(await other.status('/v1/foods')).toBe(401);
  const expired = await tokenFor('read:foods');
  change('UPDATE api_tokens SET expires_at = 1');
  expect(await expired.status('/v1/foods')).toBe(401);
  const last = await tokenFor('read:foods');
  await ada.del('/auth/management');
  expect(await last.status('/v1/foods')).toBe(401);
});

test('tokens and webhooks from before the first account belong to its administrator', async () => {
  const other = await serve();
  const target = { url: 'http://kitchen/', events: ['meal.logged'] };
  const { raw } = await other.anybody.post('/admin/api-tokens', {
    name: 'A',
    scopes: ['read:foods'],
  });
  await other.anybody.post('/admin/webhooks', target);
  const first = await other.signUp('Ben');
  const program = new Client(first.url, { Authorization: `Bearer ${raw}` });
  expect(await program.get('/v1/foods')).toEqual({ items: [], total: 0 });
  expect((await first.get('/admin/api-tokens')).tokens).toHaveLength(1);
  expect((await first.get('/admin/webhooks')).webhooks).toHaveLength(1);
  await other.stop();
});

test('tokens that were made without accounts stop working when a backup brings accounts', async () => {
  const { filename } = await ada.post('/full-backup');
  await ada.del('/auth/management');
  ada = server.anybody;
  const { status } = await tokenFor('read:foods');
  expect(await status('/v1/foods')).toBe(200);
  await ada.post(`/full-backup/${filename}/restore`);
  expect(await status('/v1/foods')).toBe(401);
  await (await server.signUp('Ada')).del('/auth/management');
  expect(await status('/v1/foods')).toBe(401);
});

test('after a backup is restored, no token belongs to somebody else', async () => {
  const before = await mkdtemp(join(tmpdir(), 'zelvora-'));
  const old = openDatabase(before);
  const add = 'INSERT INTO accounts (id, username, role, created_at) VALUES';
  const { user } = await ada.get('/auth/me');
  change(
    `UPDATE accounts SET created_at = 'May'; ${add} (2, 'Ben', 'admin', 'June'), (3, 'Cleo', 'admin', 'July')`,
  );
  old.exec(
    `${add} (${user.id}, 'Ada', 'admin', 'May'), (2, 'Dora', 'admin', 'April'), (3, 'Cleo', 'user', 'July')`,
  );
  const statuses = [];
  for (const name of ['Ada', 'Ben', 'Cleo']) {
    ada = await server.signUp(name);
    statuses.push((await tokenFor('read:foods')).status);
  }
  old.close();
  const database = openDatabase(server.folder);
  database.prepare('ATTACH ? AS old').run(join(before, 'server.db'));
  const sql = new Sql(database);
  sql.write(() => goBack(sql));
  database.close();
  await rm(before, { recursive: true });
  expect(await Promise.all(statuses.map((status) => status('/v1/foods')))).toEqual([200, 401, 401]);
});

test('another program reads foods and logs each of them once', async () => {
  const { program } = await tokenFor('read:foods', 'read:diary', 'write:diary');
  const nutrition = { calories: 70 };
  const { id } = await ada.post('/foods', { name: 'Oat Milk', unit: 'ml', nutrition });
  await ada.post('/meals', { name: 'Porridge', is_recipe: 1, items: [], nutrition });
  await ada.post('/meals', { name: 'Breakfast', items: [], nutrition });
  const all = await program.get('/v1/foods?limit=2&offset=1');
  expect(all).toMatchObject({ total: 3, items: [{ name: 'Oat Milk' }, { kind: 'recipe' }] });
  expect(await program.get('/v1/foods?q=milk')).toMatchObject({ total: 1, items: [{ id }] });

  const path = `/v1/diary/${today}`;
  const items = [
    { id, quantity: 2, meal: 1, uuid: 'milk' },
    { name: 'Tea', nutrition: {} },
  ];
  await program.post(path, { items });
  const again = await program.post(path, { items: [{ ...items[0], name: 'Water' }] });
  expect(again).toEqual({ date: today, items: [] });
  const day = await program.get(path);
  expect(day.items).toMatchObject([
    { name: 'Oat Milk', quantity: 2, meal: 1, unit: 'ml', id, food_server_id: id, nutrition },
    { name: 'Tea', meal: 0, quantity: 1 },
  ]);
  expect((await ada.get('/sync/pull')).diary).toMatchObject([{ items: day.items }]);
  for (const item of [{}, { id: 99 }, { name: 'Tea', meal: -1 }])
    expect((await program.send('POST', path, { items: [item] })).status).toBe(400);
});

test('another program logs a saved meal by the weight of its ingredients, and a part of a food', async () => {
  const { program } = await tokenFor('read:foods', 'read:diary', 'write:diary');
  const rice = { name: 'Rice', portion: 200, unit: 'g', quantity: 2, nutrition: { calories: 220 } };
  const meal = { name: 'Bowl', portion: 100, unit: 'g', nutrition: { calories: 440 } };
  await ada.post('/meals', { ...meal, items: [rice] });
  const whole = { ...meal, portion: 400 };
  const { items } = await program.get('/v1/foods');
  expect(items).toMatchObject([whole]);
  const path = `/v1/diary/${today}`;
  await program.post(path, { items: [{ kind: 'meal', id: items[0].id }] });
  expect((await program.get(path)).items).toMatchObject([{ ...whole, quantity: 1 }]);

  const oats = await ada.post('/foods', {
    name: 'Oats',
    nutrition: { calories: 370 },
    alt_units: [{ abbr: 'cup', grams: 90 }],
  });
  const some = { kind: 'food', id: oats.id, portion: 60 };
  const cups = { kind: 'food', id: oats.id, unit: 'cup', quantity: 2 };
  await program.post(path, { items: [some, { ...some, nutrition: { calories: 9 } }, cups] });
  const logged = (await program.get(path)).items.map(({ portion, unit, nutrition }: FoodDraft) => [
    portion,
    unit,
    nutrition.calories,
  ]);
  expect(logged).toEqual([
    [400, 'g', 440],
    [60, 'g', 222],
    [60, 'g', 9],
    [1, 'cup', 333],
  ]);
});

test('a token that may only write can’t read anything, and can’t log to a meal that doesn’t exist', async () => {
  const { program } = await tokenFor('write:diary');
  await ada.put('/settings', { key: 'mealNames', value: ['Morning', 'Evening'] });
  const { id } = await ada.post('/foods', { name: 'Oats', nutrition: { calories: 370 } });
  const path = `/v1/diary/${today}`;
  const tea = { name: 'Tea', uuid: 'tea' };
  const wrong = await program.send('POST', path, { items: [tea, { id, meal: 2 }] });
  expect([wrong.status, (await wrong.json()).error]).toEqual([
    400,
    "There's no meal 2. The last one is 1.",
  ]);
  expect((await ada.get(`/diary/${today}`)).items).toEqual([]);
  const { items } = await program.post(path, { items: [{ id, meal: 1 }, tea] });
  expect(items).toEqual([{ id, meal: 1, uuid: expect.any(String) }, tea]);
  expect((await ada.get(`/diary/${today}`)).items).toMatchObject([{ name: 'Oats' }, tea]);
});

/** Adds a webhook to the stand-in for another program. `manner` says how it answers. */
async function listen(events: string[], manner = 'open') {
  const base = `${server.services.releases.split('/github')[0]}/receiver`;
  const url = `${base}/${manner}`;
  const { webhook } = await ada.post('/admin/webhooks', { url, events, secret: WEBHOOK_SECRET });
  const heard = async () => (await fetch(`${base}/messages`)).json() as Promise<{ data: object }[]>;
  const row = async () => (await ada.get('/admin/webhooks')).webhooks.at(-1);
  return { id: webhook.id, heard, row };
}

test('signatures are those of Standard Webhooks', () => {
  const at = new Date(1_800_000_000_000);
  expect(signatureHeaders('porridge', 'msg_1', at, '{"type":"water.logged"}')).toEqual({
    'webhook-id': 'msg_1',
    'webhook-timestamp': '1800000000',
    'webhook-signature': 'v1,jOxrb6iCMyCwFmMgYnn//D2c3YvYxY+0Zuowj4rUuuQ=',
  });
});

test('webhooks hear of a meal once, however often its day is sent, and never of old days', async () => {
  const { heard, row } = await listen(['meal.logged']);
  const years = Array.from({ length: 3650 }, (_, day) => addDays(today, -2 - day));
  const dayOf = (date: string, name: string) => pushed.day({ date, items: [food(name)] });
  const push = { diary: [...years.flatMap((date) => dayOf(date, date)), ...dayOf(today, 'apple')] };
  await ada.post('/sync/push', push);
  await ada.post('/sync/push', push);
  await vi.waitFor(async () =>
    expect(await row()).toMatchObject({ last_delivery_status: 'success' }),
  );
  expect(await heard()).toMatchObject([
    {
      type: 'meal.logged',
      data: { date: today, meal: 1, meal_name: 'Lunch', items: [{ name: 'Apple' }] },
    },
  ]);
});

test('webhooks hear nothing of a day that was refused', async () => {
  const { heard } = await listen(['meal.logged']);
  const days = [pushed.day({ date: today, items: [food('apple')] }), pushed.day({ date: 'x' })];
  await ada.post('/sync/push', { diary: days.flat() });
  await ada.put(`/diary/${today}`, { items: [food('pear')] });
  await vi.waitFor(async () => expect(await heard()).toHaveLength(1));
  expect(await heard()).toMatchObject([{ data: { items: [{ uuid: 'pear' }] } }]);
});

test('webhooks hear of a reached goal once a day', async () => {
  const { heard } = await listen(['goal.reached']);
  await ada.put('/settings', { key: 'goals', value: { proteins: { min: 150 } } });
  for (const proteins of [140, 152, 140, 152]) {
    const item = { ...food('whey', proteins), updatedAt: new Date().toISOString() };
    await ada.put(`/diary/${today}`, { items: [item] });
  }
  await vi.waitFor(async () => expect(await heard()).toHaveLength(1));
  await ada.put(`/diary/${today}`, { items: [food('more', 10)] });
  expect(await heard()).toMatchObject([{ data: { metric: 'proteins', value: 152, target: 150 } }]);
});

test('nobody waits for a webhook’s receiver, and the list shows whether the message arrived', async () => {
  const { id, row } = await listen(['water.logged'], 'slow');
  const before = performance.now();
  await ada.put(`/diary/${today}`, { water: [{ uuid: 'glass', amount: 200, time: '' }] });
  expect(performance.now() - before).toBeLessThan(2000);
  await vi.waitFor(
    async () =>
      expect(await row()).toMatchObject({
        last_delivery_status: 'failed',
        last_delivery_error: 'No answer within 5 seconds',
      }),
    { timeout: 9000, interval: 200 },
  );

  const full = await listen(['water.logged'], 'full');
  const refused = { ok: false, last_delivery_error: 'The target answered 507' };
  expect(await ada.post(`/admin/webhooks/${full.id}/test`)).toEqual(refused);
  vi.stubEnv('WEBHOOKS_ENABLED', '');
  expect((await ada.send('POST', `/admin/webhooks/${id}/test`)).status).toBe(409);
  expect(await ada.get('/admin/webhooks')).toMatchObject({ webhooks_enabled: false });
});

test('a secret is shown once, and is never stored as plain text', async () => {
  const target = { url: 'http://127.0.0.1:2/', events: ['meal.logged'] };
  const { secret, webhook } = await ada.post('/admin/webhooks', target);
  expect(secret).toMatch(/^whsec_[\w+/]{43}=$/);
  expect(JSON.stringify(await ada.get('/admin/webhooks'))).not.toContain(secret);
  const database = new DatabaseSync(join(server.folder, 'server.db'));
  const stored = JSON.stringify(database.prepare('SELECT * FROM webhooks').all());
  database.close();
  expect(stored).toContain(target.url);
  expect(stored).not.toContain(secret);
  const test = await ada.post(`/admin/webhooks/${webhook.id}/test`);
  expect(test).toEqual({ ok: false, last_delivery_error: 'No answer: ECONNREFUSED' });
  for (const url of ['kitchen', 'ftp://kitchen/', 'http://ada:secret@kitchen/'])
    expect((await ada.send('POST', '/admin/webhooks', { ...target, url })).status).toBe(400);
});
