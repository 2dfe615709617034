import { expect, onTestFinished, test, vi } from 'vitest';
import { startPhone } from '../../../dev/phone/in-process';
import { openWindowOn } from '../../../dev/phone/window';
import { serve } from '../../../tests/support/serve';

const DATE = '2026-03-05';
const PASSWORD = 'Correct horse 1';

/** Somebody with an account, and a phone that they have used without it. */
async function start() {
  for (const level of ['log', 'warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue();
  const server = await serve();
  const { url } = server.anybody;
  await server.anybody.post('/auth/register', { username: 'Ada', password: PASSWORD });
  const laptop = await server.signUp('Ada');
  const device = startPhone();
  openWindowOn(device.phone);
  for (const [key, value] of [
    ['zv:nativeMode', 'local'],
    ['hv:userId', '1'],
  ] as const)
    localStorage.setItem(key, value);

  const { settings } = await import('@/app/settings');
  const { signInAt } = await import('@/data/account/connect');
  const handOver = await import('./hand-over');
  const db = await import('@/db');
  const sync = await import('@/data/sync');
  onTestFinished(async () => {
    server.faults.clear();
    await sync.stopSync();
    await server.stop();
  });
  const { setLocalOwner } = await import('@/data/account');
  await setLocalOwner();
  const connect = async () => ({ url, session: await signInAt(url, 'Ada', PASSWORD) });
  return { ...handOver, ...sync, db, settings, laptop, faults: server.faults, connect };
}

test('what a phone alone holds goes up with it, and what is refused stays and goes later', async () => {
  const { db, laptop, settings, faults, connect, ...phone } = await start();
  await laptop.put('/settings', { key: 'gotifyToken', value: 'of the laptop' });
  settings.gotifyToken.set('secret');
  settings.appearance.set('dark');
  settings.energyUnit.set('kJ');
  await db.dbCreateFood({ name: 'Oats', nutrition: {} });
  await db.dbSaveDiaryDate(DATE, {
    notes: 'slept well',
    completed_at: `${DATE}T20:00:00.000Z`,
    completed_meals: [2],
  });
  for (let run = 0; run < 450; run++)
    await db.dbCreateActivity({ date: DATE, name: 'Run', kcal: 300 });
  expect(await phone.countLocalData()).toMatchObject({
    foods: 1,
    diary: 1,
    settings: 2,
    other: 450,
  });

  const heal = faults.refuseTable('activity', 'The gym is closed.');
  const told: unknown[] = [];
  const report = await phone.uploadLocalToServer(await connect(), (...how) => told.push(how));
  expect(report).toMatchObject({
    success: { foods: 1, diary: 1, settings: 2, activity: 0 },
    errors: [{ stage: 'activity', name: '450 rows', message: 'The gym is closed.' }],
  });
  expect(report.total - report.totalSuccess).toBe(450);
  expect(told).toContainEqual(['activity_log', 450, 450]);
  expect(await laptop.get(`/diary/${DATE}`)).toMatchObject({
    notes: 'slept well',
    completed_at: expect.any(String),
    completed_meals: [2],
  });
  const { gotifyToken, energyUnit } = await laptop.get('/settings');
  expect([gotifyToken, energyUnit]).toEqual(['secret', 'kJ']);

  heal();
  expect(await phone.fullSync(false, true)).toEqual({ ok: true });
  expect(await laptop.get(`/activity/${DATE}`)).toHaveLength(450);
  expect(await db.dbGetActivity(DATE)).toHaveLength(450);
  const { getSetting } = await import('@/app/settings');
  expect([getSetting('appearance'), getSetting('gotifyToken')]).toEqual(['dark', 'secret']);
});

test('an app that was killed on the way there begins anew', async () => {
  const { db, laptop, settings, connect, ...phone } = await start();
  const { claimForServer, followSettings } = await import('@/data/account');
  await (await import('@/app/settings')).startSettings();
  followSettings();
  settings.energyUnit.set('kJ');
  await db.dbCreateFood({ name: 'Oats', nutrition: {} });
  const { url, session } = await connect();
  await claimForServer(url, session.user!.id, { created: session.user!.created_at });

  settings.waterUnit.set('oz');
  await db.dbCreateFood({ name: 'Soup', nutrition: {} });
  const report = await phone.uploadLocalToServer(await connect());
  expect(report).toMatchObject({ success: { foods: 2 }, errors: [] });
  expect(await laptop.get('/foods')).toHaveLength(2);
  expect(await laptop.get('/settings')).toMatchObject({ energyUnit: 'kJ', waterUnit: 'oz' });
});

test('who takes the server’s data keeps nothing of the phone but how it looks', async () => {
  const { db, laptop, settings, connect, ...phone } = await start();
  await laptop.post('/foods', { name: 'Bread' });
  await laptop.put('/settings', { key: 'energyUnit', value: 'kcal' });
  settings.appearance.set('dark');
  settings.energyUnit.set('kJ');
  await db.dbCreateFood({ name: 'Oats', nutrition: {} });
  const destination = await connect();
  await phone.moveToServer(destination, { clear: true });
  const { ensureLocalAccount } = await import('@/data/account');
  await ensureLocalAccount(destination.session.user!);
  expect(await phone.fullSync()).toEqual({ ok: true });
  expect((await db.dbGetFoods()).map(({ name }) => name)).toEqual(['Bread']);
  expect(await laptop.get('/foods')).toHaveLength(1);
  const { getSetting } = await import('@/app/settings');
  expect([getSetting('appearance'), getSetting('energyUnit')]).toEqual(['dark', 'kcal']);
});

test('when the copy can’t be claimed the phone stays as it was', async () => {
  const { db, connect, ...phone } = await start();
  await db.dbCreateFood({ name: 'Oats', nutrition: {} });
  const destination = await connect();
  const { transaction } = await import('@/db/connection');
  await transaction((sql) => sql.execute('ALTER TABLE workouts RENAME TO lost'));
  await expect(phone.uploadLocalToServer(destination)).rejects.toThrow('workouts');
  const { getAuthToken, getWay } = await import('@/app/runtime');
  const { readOwner } = await import('@/app/session');
  expect([getWay(), getAuthToken(), await readOwner()]).toEqual([
    'phone alone',
    null,
    { local: true },
  ]);
  expect(await db.dbGetFoods()).toHaveLength(1);

  const { url, session } = destination;
  const headers = { Authorization: `Bearer ${session.token}` };
  const whoAmI = async () => (await fetch(`${url}/api/auth/me`, { headers })).status;
  expect(await whoAmI()).toBe(200);
  phone.giveUpMove(destination);
  await vi.waitFor(async () => expect(await whoAmI()).toBe(401), 5000);
});

test('who leaves their server and comes back has everything once', async () => {
  const { db, laptop, settings, connect, faults, ...phone } = await start();
  await phone.uploadLocalToServer(await connect());
  await db.dbCreateFood({ name: 'Oats', nutrition: {} });
  expect(await phone.fullSync(false, true)).toEqual({ ok: true });
  settings.waterGoalMl.set(2200);
  const coffee = { uuid: 'coffee', meal: 0, name: 'Coffee', nutrition: {} };
  await db.dbSaveDiaryDate(DATE, { items: [coffee] });

  const { leaveServer } = await import('@/data/account/connect');
  const heard = faults.requests.length;
  await leaveServer();
  expect(faults.requests.slice(heard)).toEqual([]);
  expect((await db.dbGetDiaryDate(DATE))?.items).toMatchObject([{ name: 'Coffee' }]);
  localStorage.setItem('hv:userId', '1');
  const { getSetting } = await import('@/app/settings');
  expect(getSetting('waterGoalMl')).toBe(2200);

  expect(await phone.uploadLocalToServer(await connect())).toMatchObject({ errors: [] });
  expect((await laptop.get(`/diary/${DATE}`)).items).toMatchObject([{ name: 'Coffee' }]);
  expect(await laptop.get('/foods')).toHaveLength(1);
});
