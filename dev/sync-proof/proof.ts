/*
 * Puts two devices of one person through random acts, syncs and faults, then heals everything and
 * checks that all devices agree. `prove` draws each choice from one generator made by
 * `randomFrom`, so one more call to `random` changes everything that follows for a seed. Deeds
 * that succeed go into a `Ledger`, which judges the final state. The history is told only if
 * something is wrong.
 */
import { serve } from '../server/testing/serve';
import { Device } from './devices';
import { Ledger } from './ledger';
import type { ActName } from './person';

/** The same numbers for the same seed. */
function randomFrom(seed: number) {
  let state = seed;
  return (below: number) => {
    state = (state + 0x6d2b79f5) | 0;
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state);
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed;
    // `>>> 0` makes the number unsigned, so the remainder is never negative: `random(100)` gives 0
    // to 99.
    return ((mixed ^ (mixed >>> 14)) >>> 0) % below;
  };
}

const DATES = ['2026-03-05', '2026-03-06'];
const TABLES = ['foods', 'meals', 'diary', 'activity', 'fasts', 'settings'];

/** How often people do what. */
const ACTS: Record<ActName, number> = {
  logFood: 10,
  changeEntry: 8,
  removeEntry: 4,
  drink: 4,
  undrink: 2,
  note: 3,
  weigh: 3,
  completeDay: 2,
  completeMeal: 2,
  createFood: 3,
  renameFood: 4,
  deleteFood: 1,
  createMeal: 2,
  renameMeal: 2,
  exercise: 2,
  changeExercise: 2,
  removeExercise: 1,
  fast: 2,
  set: 2,
};
/**
 * Each name stands here as often as its number says, so an even pick follows the weights:
 * `logFood` has 10 of 59 places.
 */
const acts = Object.entries(ACTS).flatMap(([name, times]) =>
  Array<ActName>(times).fill(name as ActName),
);

interface Options {
  /** The built program of a device. */
  program: string;
  seed: number;
  /** How much happens. */
  steps: number;
}

/**
 * Two devices of one person, all that can go wrong between them and their server, and in the end one
 * same state with everything in it that anybody meant to keep. Rejects with what is wrong.
 */
export async function prove({ program, seed, steps }: Options): Promise<number> {
  const random = randomFrom(seed);
  const one = <Item>(items: Item[]) => items[random(items.length)]!;
  const server = await serve();
  const { faults } = server;
  const person = await server.signUp('ann');
  const ledger = new Ledger();
  const history: string[] = [];
  let began = performance.now();
  const say = (...words: unknown[]) => {
    const time = Math.round(performance.now() - began);
    history.push(
      [time, ...words.map((word) => (typeof word === 'string' ? word : JSON.stringify(word)))].join(
        ' ',
      ),
    );
  };

  // In milliseconds: right, 20 seconds off or three hours off, in either direction.
  const clocks = [0, 20_000, -20_000, 3 * 3_600_000, -3 * 3_600_000];
  const devices = [
    await Device.phone('phone', program, person, one(clocks)),
    await Device.phone('tablet', program, person, one(clocks)),
  ];

  began = performance.now();

  let version = 100;
  let count = 0;
  async function act(device: Device) {
    const name = one(acts);
    const asked = { date: one(DATES), version: ++version, pick: random(1000) };
    // These refusals are expected, because another act may have removed or begun the same thing
    // before. Such an act leaves no deed. Any other error ends the proof.
    const deed = await device.do(name, asked).catch((error: Error) => {
      if (!/no longer in your diary|not found|already in progress/.test(error.message)) throw error;
    });
    if (!deed) return;
    say(device.name, name, deed);
    ledger.note(deed);
    count++;
  }
  // The steps below don't wait for this, so acts and faults can fall into the middle of a sync.
  const sync = (device: Device) => device.do('sync').then((run) => say(device.name, 'sync', run));

  const mishaps: (() => unknown)[] = [
    () => faults.loseAnswer('POST /api/sync/push', 1),
    () => faults.loseAnswer('PUT /api/*', 1),
    () => faults.loseAnswer('GET /api/sync/pull', 1),
    () => faults.answer('* /api/*', 503, '<h1>Not now</h1>', 1 + random(3)),
    () => faults.delay('* /api/*', 20 + random(300), 1 + random(5)),
    () => faults.refuseTable(one(TABLES)),
    () => faults.clear(),
    () => faults.clear(),
  ];

  for (let step = 0; step < steps; step++) {
    const device = one(devices);
    // Of 100 steps about 60 are one act, 18 are three acts at once with at least two on the same
    // device, 10 start a sync, and one restarts a device.
    const chance = random(100);
    if (chance < 60) await act(device);
    else if (chance < 78) await Promise.all([device, device, one(devices)].map(act));
    else if (chance < 88) void sync(device);
    else if (chance < 90) await new Promise((resolve) => setTimeout(resolve, random(60)));
    else if (chance < 92) {
      await device.do('connect', false);
      say(device.name, 'offline');
    } else if (chance < 95) {
      await device.do('connect', true);
      say(device.name, 'online');
    } else if (chance < 99) {
      const mishap = one(mishaps);
      // The function's source text serves as its name in the history.
      say('server', String(mishap));
      mishap();
    } else {
      await device.kill();
      await device.start();
      say(device.name, 'restart');
    }
  }

  say('all is well again');
  faults.clear();
  for (const device of devices) {
    await device.do('connect', true);
    await device.do('wait', 20_000);
  }
  // This device has no past of its own, so it shows what the server hands to a newcomer.
  const fresh = await Device.phone('new phone', program, person);
  devices.push(fresh);

  // Only writes count, since each sync may pull even when there is nothing left to send.
  const sent = () => faults.requests.filter(({ method }) => method !== 'GET').length;
  let before = -1;
  // Ends after a round without writes, or after six rounds. The -1 lets the first round begin.
  for (let round = 0; round < 6 && before !== sent(); round++) {
    before = sent();
    for (const device of devices) {
      let run = await device.do('sync');
      while (!run.ok && run.reason === 'busy') {
        await new Promise((resolve) => setTimeout(resolve, 20));
        run = await device.do('sync');
      }
      say(device.name, 'sync', run);
    }
  }

  const views = await Promise.all(devices.map((device) => device.do('view')));
  // The ledger checks the first device alone. The others are compared with it as JSON, where a
  // thing that one device lacks counts as a difference.
  const wrong = new Set(ledger.faultsOf(views[0]!));
  for (const thing of new Set(views.flatMap(({ all }) => Object.keys(all))))
    if (new Set(views.map(({ all }) => JSON.stringify(all[thing]))).size > 1) wrong.add(thing);
  if (before !== sent()) wrong.add('it never ends');

  for (const device of devices) await device.throwAway();
  await server.stop();
  if (wrong.size) {
    const [thing] = wrong;
    const shown = views.map(
      ({ all }, place) => `${devices[place]!.name}: ${JSON.stringify(all[thing!])}`,
    );
    // Keeps the lines about the first wrong thing, and those that are about no thing at all, such
    // as faults and restarts.
    const story = history.filter((line) => line.includes(thing!) || !line.includes('"thing"'));
    throw new Error(
      `Seed ${seed}: wrong are ${[...wrong].join('; ')}\n${shown.join('\n')}\n${story.join('\n')}`,
    );
  }
  return count;
}
