/*
 * Sends a request to each API route of the app twice, first without a session and then with the
 * session of an ordinary member. A route that answers the first with anything but 401 counts as
 * open to strangers, and the routes of the administrator pattern must answer the second with 403.
 * The routes are read from the app itself, so a new one that forgets to ask for a session fails
 * the test until it is listed.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { addressesAt } from './addresses';
import { Accounts } from './accounts';
import { createApp } from './app';
import { AppConfig } from './app-config';
import { openDatabase, Sql } from './database';
import { Secrets } from './secrets';

/**
 * The comparison is by order too, so an entry stands where the app registers its route.
 */
const FOR_STRANGERS = [
  'GET /api/health',
  'GET /api/wellness/:provider/callback',
  'GET /api/auth/status',
  'POST /api/auth/login',
  'POST /api/auth/register',
  'POST /api/auth/recover',
  'POST /api/auth/logout',
  'POST /api/auth/forgot-password',
  'GET /api/auth/validate-token',
  'POST /api/auth/reset-password',
  'POST /api/auth/accept-invite',
  'GET /api/auth/oidc/login/:id',
  'GET /api/auth/oidc/callback/:id',
  'POST /api/auth/oidc/handoff',
  'POST /api/auth/oidc/logout',
];
const FOR_ADMINISTRATORS =
  /(PUT|POST) .api.app-config|.api.(admin|full-backup|auth.(users$|users.:id|invite|management))/;

test('without a session only signing in is possible, and members can’t administer the server', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'zelvora-'));
  const database = openDatabase(folder);
  onTestFinished(async () => {
    database.close();
    await rm(folder, { recursive: true });
  });
  const nowhere = addressesAt('http://127.0.0.1:1');
  const app = createApp({ database, folder, dist: folder, services: nowhere });
  const sql = new Sql(database);
  const accounts = new Accounts(sql, new AppConfig(sql, new Secrets(folder)));
  await accounts.create({ username: 'Ada' });

  const strangers = [];
  const refused = [];
  // Entries for ALL name no single method that could be sent.
  const known = app.routes.filter(({ path, method }) => /^.api./.test(path) && method !== 'ALL');
  for (const request of new Set(known.map(({ method, path }) => `${method} ${path}`))) {
    const [method, path] = request.split(' ') as [string, string];
    // Each parameter becomes 1, so `/api/auth/oidc/login/:id` is asked as
    // `/api/auth/oidc/login/1`.
    const ask = async (headers = {}) =>
      (await app.request(path.replace(/:\w+/g, '1'), { method, headers })).status;
    if ((await ask()) !== 401) strangers.push(request);
    // One of the requests deletes the account that sends it.
    const ben = accounts.named('Ben') ?? (await accounts.create({ username: 'Ben' }));
    const status = await ask({ Authorization: `Bearer ${accounts.open(ben).token}` });
    if (FOR_ADMINISTRATORS.test(request)) refused.push(status);
  }
  expect(strangers).toEqual(FOR_STRANGERS);
  // Without a minimum, a pattern that had come to match only a few routes would still pass.
  expect(refused.length).toBeGreaterThan(25);
  expect(new Set(refused)).toEqual(new Set([403]));
});
