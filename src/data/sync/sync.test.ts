import { get } from 'svelte/store';
import { expect, onTestFinished, test, vi } from 'vitest';
import type { DiaryItem } from '@/domain/records';
import { startPhone } from '../../../dev/phone/in-process';
import { openWindowOn } from '../../../dev/phone/window';
import { serve } from '../../../dev/server/testing/serve';

const DATE = '2026-03-05';
const entry = (uuid: string, more = {}): DiaryItem => ({
  uuid,
  meal: 0,
  name: uuid,
  nutrition: {},
  ...more,
});

/** A phone that somebody is signed in on, and their laptop. */
async function start() {
  const server = await serve();
  const laptop = await server.signUp('ann');
  const { user } = await laptop.get('/auth/me');
  const { phone } = startPhone();
  openWindowOn(phone);
  const { localStorageOf } = await import('../../../tests/keepsakes');
  const kept = { way: 'phone with server', server: server.anybody.url, user } as const;
  for (const { name, value } of localStorageOf(kept)) localStorage.setItem(name, value);
  phone.secureStorage.put('zv:authToken', laptop.headers.Authorization!.replace('Bearer ', ''));

  const { loadAuthToken } = await import('@/app/runtime');
  const { accountGate, gateKey } = await import('@/app/session');
  await loadAuthToken();
  accountGate.set({ state: 'ready', key: gateKey(user.id), error: null });
  const sync = await import('.');
  const db = await import('@/db');
  onTestFinished(async () => {
    server.faults.clear();
    await sync.stopSync();
    await server.stop();
  });
  const { faults } = server;
  const pushes = () => faults.requests.filter(({ path }) => path === '/api/sync/push');
  return { laptop, faults, pushes, phone, db, ...sync };
}

test('lunch logged in a cellar and breakfast deleted on a laptop: both show the same day', async () => {
  const { db, laptop, fullSync, pushes } = await start();
  await laptop.put(`/diary/${DATE}`, { items: [entry('breakfast')] });
  expect(await fullSync()).toEqual({ ok: true });

  const food = await db.dbCreateFood({ name: 'Soup', nutrition: {} });
  const { items } = (await db.dbGetDiaryDate(DATE))!;
  const lunch = entry('lunch', {
    id: food.id,
    food_server_id: null,
    food_device: await db.dbInstallId(),
  });
  await db.dbSaveDiaryDate(DATE, { items: [...items, lunch] });
  await laptop.put(`/diary/${DATE}`, { items: [], deleted_uuids: { items: ['breakfast'] } });

  expect(await fullSync()).toEqual({ ok: true });
  const [soup] = await laptop.get('/foods');
  const day = await laptop.get(`/diary/${DATE}`);
  expect(day.items).toMatchObject([{ uuid: 'lunch', food_server_id: soup.id }]);
  expect((await db.dbGetDiaryDate(DATE))!.items).toMatchObject(day.items);
  const before = pushes().length;
  await fullSync();
  expect(pushes()).toHaveLength(before);
});
