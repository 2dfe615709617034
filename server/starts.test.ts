/*
 * Plays a server that is lost and comes back from an older copy or with nothing, and checks what
 * phones are told and what they can bring back. With `ask` a phone repeats the start and the time
 * that it last heard, and the status shows whether the server still knows them. Every test has its
 * own server from `start`, which also stops it when the test ends.
 */
import { expect, onTestFinished, test } from 'vitest';
import { localId, serverId } from '@/domain/ids';
import { DAY } from '@/domain/lengths-of-time';
import { pushed } from '../tests/support/pushed';
import { serve, type Client } from '../tests/support/serve';

/**
 * Has an offset instead of the Z, the form that sync.test.ts uses for a time which the device has
 * already corrected.
 */
const ago = (ms: number) => new Date(Date.now() - ms).toISOString().replace('Z', '+00:00');

async function start() {
  const server = await serve();
  onTestFinished(server.stop);
  return server;
}
interface Heard {
  start: string;
  server_time: string;
}
const ask = async (client: Client, { start, server_time }: Heard, path = '/sync/pull') => {
  const query = new URLSearchParams({ start, heard: server_time });
  return (await client.send('GET', `${path}?${query}`)).status;
};

test('a server notices that it has lost what a phone has heard from it', async () => {
  const { anybody, copy, comeBack } = await start();
  await anybody.post('/foods', { name: 'Oats' });
  const sunday: Heard = await anybody.get('/sync/pull');
  const backup = await copy();
  const monday: Heard = await anybody.post('/sync/push');
  expect([await ask(anybody, sunday), await ask(anybody, monday)]).toEqual([200, 200]);

  await comeBack(backup);
  expect([await ask(anybody, sunday), await ask(anybody, monday)]).toEqual([200, 409]);
  // The 409 before has moved the clock up to Monday's time, but the lost start ended at the time
  // of the backup, so this request is refused too.
  expect(await ask(anybody, monday, '/settings')).toBe(409);
  // Two machines went on from the same backup, so a later time of one says nothing about the other.
  const here: Heard = await anybody.get('/sync/pull');
  await comeBack(backup);
  await anybody.post('/sync/push');
  expect([await ask(anybody, here), await ask(anybody, sunday)]).toEqual([409, 200]);

  await comeBack();
  // While nobody uses the empty server, a phone that repeats what it heard gets 503. The first
  // food changes that to 409.
  expect(await ask(anybody, here)).toBe(503);
  await anybody.post('/foods', { name: 'Oats' });
  expect(await ask(anybody, here)).toBe(409);
});

test('a new machine with a slow clock goes on from what the lost server has told', async () => {
  const { anybody } = await start();
  // The days lie in the future. 365 are beyond the 31 that goOnFrom accepts, so the clock stays as
  // it is, but 2 move it forward.
  const told = (days: number) => ({ start: 'of the lost server', server_time: ago(-days * DAY) });
  expect(await ask(anybody, told(365))).toBe(409);
  const now = async () => Date.parse((await anybody.get('/sync/pull')).server_time);
  expect(await now()).toBeLessThan(Date.now() + DAY);
  expect(await ask(anybody, told(2))).toBe(409);
  expect(await now()).toBeGreaterThan(Date.now() + DAY);
});

test('two phones bring lost records back once, with their old ids', async () => {
  const { anybody: phone } = await start();
  const push = async (foods: object[], more = {}) =>
    phone.post('/sync/push', { foods, ...more, client_now: new Date().toISOString() });
  const lost = (row: Parameters<typeof pushed.food>[0]) =>
    pushed.food({ server_id: serverId(70), created_at: ago(9 * DAY), ...row });
  const monday = lost({ name: 'Milk', updated_at: ago(2 * DAY) });
  const tuesday = lost({ name: 'Oat milk', updated_at: ago(DAY) });
  expect((await push([tuesday])).foods).toEqual([
    { client_id: 1, server_id: 70, updated_at: expect.any(String) },
  ]);
  // Monday's version comes second but is older, so the answer holds the stored row instead.
  expect((await push([monday])).foods).toMatchObject([
    { server_id: 70, row: { name: 'Oat milk' } },
  ]);
  const [milk, ...furtherFoods] = await phone.get('/foods');
  expect([milk, furtherFoods]).toMatchObject([{ id: 70, created_at: tuesday.created_at }, []]);

  const gone = { server_id: serverId(71), updated_at: ago(DAY) };
  await push([pushed.food({ ...gone, deleted_at: ago(DAY) })]);
  // This change is two days old and the deletion only one, so the food stays deleted.
  const alive = pushed.food({ ...gone, name: 'Rye', updated_at: ago(2 * DAY) });
  expect((await push([alive])).foods).toMatchObject([{ row: { deleted_at: expect.any(String) } }]);

  // A change of a deleted record makes no new one, and an id from the future isn't used.
  const end = { server_id: 72, end_at: ago(0), updated_at: ago(0) };
  expect((await push([], { fasts: [end] })).fasts).toEqual([{ client_id: null, server_id: null }]);
  // New ids go on from the clock in milliseconds, so one from tomorrow is higher than what the
  // server gives out now.
  const soon = serverId(Date.now() + DAY);
  const [later] = (await push([pushed.food({ id: localId(9), server_id: soon })])).foods;
  expect(later.server_id).toBeLessThan(soon);
  expect(await phone.get('/foods')).toHaveLength(2);
});
