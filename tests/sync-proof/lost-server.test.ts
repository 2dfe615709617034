/*
 * Lets phones act and sync, brings their server back empty or from a backup, and checks that the
 * phones refill it. Each test gets its own server and devices from `start`, while the built
 * program is shared. What a phone shows before the loss is the measure: afterwards the old phones
 * must still show it, and so must a new phone, which has nothing but what the server gives it.
 */
import { rmSync } from 'node:fs';
import { dirname } from 'node:path';
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest';
import { serve } from '../support/serve';
import { buildDevice } from './build';
import { Device } from './devices';
import type { ActName } from './person';

let program: string;
beforeAll(async () => void (program = await buildDevice()), 60_000);
afterAll(() => rmSync(dirname(program), { recursive: true }));

async function start() {
  const server = await serve();
  const devices: Device[] = [];
  // Registered before there is any phone, but it reads the list when the test ends, so it finds
  // the later ones too. Devices go before the server they talk to.
  onTestFinished(async () => {
    for (const device of devices) await device.throwAway();
    await server.stop();
  });
  // The first action gets 101. Versions also serve as amounts: the year's fast is its fourth
  // action, so version 104 becomes a goal of 10.4 hours.
  let version = 100;
  return {
    server,
    async phone(name: string, ahead = 0) {
      const device = await Device.phone(name, program, await server.signUp('ann'), ahead);
      devices.push(device);
      return device;
    },
    // With `pick` 0 an action takes the first thing in a list, and `completeDay` marks the day as
    // complete.
    act: (device: Device, name: ActName, date = '2026-03-05') =>
      device.do(name, { date, version: ++version, pick: 0 }),
  };
}
type Server = Awaited<ReturnType<typeof serve>>;
/** Syncs a device. One that has just been opened may still be busy with a sync of its own. */
async function sync(device: Device) {
  for (;;) {
    const run = await device.do('sync');
    // Only a busy run is repeated. Other failures go back to the test, which expects one after the
    // server is lost.
    if (run.ok || !('reason' in run) || run.reason !== 'busy') return run;
  }
}
const shown = async (device: Device) => (await device.do('view')).all;

test('an empty server gets a year of days back from a phone', async () => {
  const { server, phone, act } = await start();
  const old = await phone('phone');
  for (const name of ['createFood', 'createMeal', 'exercise', 'fast', 'set'] as const)
    await act(old, name);
  for (let day = 0; day < 365; day++) {
    // Days beyond the end of January roll over: day 31 is January 32, so 2025-02-01. UTC at both
    // ends keeps the local time zone from shifting the date.
    const date = new Date(Date.UTC(2025, 0, 1 + day)).toISOString().slice(0, 10);
    await act(old, day % 2 ? 'logFood' : 'weigh', date);
  }
  await act(old, 'completeDay');
  expect(await sync(old)).toEqual({ ok: true });
  const before = await shown(old);

  await server.comeBack();
  expect(await sync(old)).toMatchObject({ ok: false });
  await old.signIn(await server.signUp('ann'));
  expect(await sync(old)).toEqual({ ok: true });
  const fresh = await phone('new phone');
  expect(await sync(fresh)).toEqual({ ok: true });
  expect(await shown(old)).toEqual(before);
  expect(await shown(fresh)).toEqual(before);
}, 120_000);

// Each case runs once to make the backup, and returns the function that later brings the server
// back from it.
test.each<[string, (server: Server) => Promise<() => Promise<void>>]>([
  [
    'its folder is put back',
    async ({ copy, comeBack }) => {
      const sunday = await copy();
      return () => comeBack(sunday);
    },
  ],
  [
    'an empty machine takes its backup over',
    async ({ signUp, comeBack }) => {
      const { filename } = await (await signUp('ann')).post('/full-backup');
      return async () => {
        await comeBack();
        await (await signUp('bob')).post(`/full-backup/${filename}/restore`);
      };
    },
  ],
])(
  'a server comes back from Sunday’s backup, and two phones bring everything until Wednesday (%s)',
  async (_, backUp) => {
    const { server, phone, act } = await start();
    const one = await phone('phone');
    const other = await phone('tablet', 20_000);
    const syncBoth = async () => {
      // The first phone syncs again, because the other one has sent its changes only after the
      // first one's turn.
      for (const device of [one, other, one]) expect(await sync(device)).toEqual({ ok: true });
    };
    const days = ['2026-03-01', '2026-03-02', '2026-03-03'];
    const live = async (date: string) => {
      for (const name of [
        'createFood',
        'logFood',
        'logFood',
        'drink',
        'drink',
        'note',
        'weigh',
        'createMeal',
        'exercise',
        'exercise',
        'fast',
        'completeDay',
        'set',
      ] as const) {
        await act(one, name, date);
        await act(other, name, date);
      }
    };
    await live(days[0]!);
    await syncBoth();
    const restore = await backUp(server);

    // March 1 is lived a second time, so the phones also have to bring back changes to a day that
    // the backup already knows.
    for (const date of days) {
      await live(date);
      await syncBoth();
      for (const device of [one, other]) {
        // Each phone removes one entry and one drink per day. Of the four entries logged for March
        // 2, two stay.
        for (const name of ['changeEntry', 'removeEntry', 'undrink', 'note', 'weigh'] as const)
          await act(device, name, date);
        for (const name of ['renameFood', 'renameMeal', 'changeExercise'] as const)
          await act(device, name, date);
        // An odd `pick` opens the completed day again. `completeDay` doesn't use the version.
        await device.do('completeDay', { date, version: 0, pick: 1 });
        await syncBoth();
      }
    }
    // Deletions after the backup have to survive as well, or the restored server would bring the
    // deleted things back.
    await act(one, 'deleteFood');
    await act(other, 'removeExercise', days[0]);
    await syncBoth();
    // A device keeps its own settings for ten seconds after a change.
    for (const device of [one, other]) await device.do('wait', 20_000);
    await syncBoth();
    const before = await shown(one);
    expect(await shown(other)).toEqual(before);

    await restore();
    await syncBoth();
    const fresh = await phone('new phone');
    expect(await sync(fresh)).toEqual({ ok: true });
    for (const device of [one, other, fresh]) expect(await shown(device)).toEqual(before);
  },
  120_000,
);
