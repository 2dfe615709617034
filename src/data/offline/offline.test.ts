import 'fake-indexeddb/auto';
import { IDBFactory } from 'fake-indexeddb';

import { expect, onTestFinished, test, vi } from 'vitest';
import type { CurrentUser, Food } from '@/domain/records';
import { startPhone } from '../../../dev/phone/in-process';
import { openWindow } from '../../../dev/phone/window';
import { serve, type Client } from '../../../dev/server/testing/serve';

const DATE = '2026-03-05';

/** A browser that somebody is signed in on. Opened again, the page is loaded anew. */
async function start() {
  const server = await serve();
  const { restart } = startPhone();
  const { indexedDB } = globalThis;
  globalThis.indexedDB = new IDBFactory();
  Reflect.deleteProperty(globalThis, 'androidBridge');
  const here = { online: true, visible: true, safeArea: [0, 0, 0, 0] } as never as {
    online: boolean;
    visible: boolean;
  };
  const change = openWindow(here as never);
  let session: Client;
  const { fetch } = globalThis;
  vi.spyOn(globalThis, 'fetch').mockImplementation(async (path, options) => {
    if (!here.online) throw new TypeError('Failed to fetch');
    const headers = { ...options?.headers, ...session.headers };
    return fetch(new URL(String(path), server.anybody.url), { ...options, headers });
  });
  onTestFinished(async () => {
    server.faults.clear();
    await server.stop();
    globalThis.indexedDB = indexedDB;
  });

  async function signIn(name: string) {
    session = await server.signUp(name);
    const { user }: { user: CurrentUser } = await session.get('/auth/me');
    const { keepAccount, showPerson } = await import('@/app/session');
    keepAccount(user);
    showPerson(user);
    return session;
  }
  async function open() {
    const offline = await import('.');
    const { ZvApi } = await import('@/data/api');
    const day = await import('@/day');
    return { ...day, ...offline, ZvApi };
  }
  const ann = await signIn('ann');
  const turn = (online: boolean) =>
    change(Object.assign({}, here, Object.assign(here, { online })) as never);
  return { ann, signIn, open, restart, turn, faults: server.faults };
}

test('a food, a recipe with it and both on a day, all without a connection', async () => {
  const { ann, open, turn, faults } = await start();
  const { ZvApi, addDiaryItem, flushOutbox, pendingCount } = await open();
  turn(false);
  const oats = await ZvApi.createFood({ name: 'Oats', nutrition: { calories: 370 } });
  expect(oats).toMatchObject({ name: 'Oats', _pending: true });
  expect(oats.id).toBeLessThan(0);
  const items = [{ ...oats, quantity: 2 }];
  const porridge = await ZvApi.createMeal({
    name: 'Porridge',
    nutrition: {},
    is_recipe: true,
    items,
  });
  await addDiaryItem({ ...oats, quantity: 1 }, 0, DATE);
  await addDiaryItem({ ...porridge, quantity: 1 }, 0, DATE);
  await ZvApi.updateFood(oats.id, { ...oats, name: 'Rolled oats' });
  expect((await ZvApi.getFoods()).map(({ name }) => name)).toEqual(['Rolled oats']);
  expect(await pendingCount()).toBe(5);

  turn(true);
  expect(await flushOutbox()).toBe(true);
  await addDiaryItem({ ...oats, quantity: 3 }, 1, DATE);
  const [food, ...others]: Food[] = await ann.get('/foods');
  const [recipe] = await ann.get('/meals?recipes=1');
  const day = await ann.get(`/diary/${DATE}`);
  expect([food!.name, others]).toEqual(['Rolled oats', []]);
  expect(recipe.items).toMatchObject([{ id: food!.id }]);
  expect(day.items.map((item: { food_server_id: number }) => item.food_server_id)).toEqual([
    food!.id,
    recipe.id,
    food!.id,
  ]);
  expect(JSON.stringify([food, recipe, day])).not.toMatch(/id":-/);
  console.log(faults.requests.map((r) => r.method + ' ' + r.path + ' ' + r.status).join('\n'));
});
