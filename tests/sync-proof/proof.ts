import { HOUR, SECOND } from '@/domain/lengths-of-time';
import { pause } from '@/platform/pause';
import { serve } from '../support/serve';
import { Chance } from './chance';
import { Device } from './devices';
import { Ledger, TOO_LATE } from './ledger';
import { NO_TROUBLE } from './line';
import { mishaps } from './mishaps';
import type { ActName } from './person';

const DATES = ['2026-03-05', '2026-03-06'];
/** In milliseconds. A device's clock is ahead by one of these. */
const CLOCKS = [0, 20 * SECOND, -20 * SECOND, 3 * HOUR, -3 * HOUR];

/** In milliseconds of a browser, which hurries. */
const SLOWEST = 5 * SECOND;

/** How often people do each thing. */
const ACTS: Record<ActName, number> = {
  logFood: 8,
  changeEntry: 8,
  correctPortion: 4,
  removeEntry: 4,
  drink: 3,
  correctDrink: 2,
  undrink: 2,
  note: 5,
  weigh: 6,
  completeDay: 2,
  completeMeal: 2,
  createFood: 3,
  renameFood: 5,
  deleteFood: 1,
  createMeal: 2,
  renameMeal: 3,
  deleteMeal: 1,
  createRecipe: 1,
  changeRecipe: 3,
  exercise: 2,
  changeExercise: 3,
  removeExercise: 1,
  fast: 2,
  correctFast: 2,
  set: 2,
};
const acts = Object.entries(ACTS).flatMap(([name, times]) =>
  Array<ActName>(times).fill(name as ActName),
);
/** A browser without a connection can't show what it never read. */
const NOT_HERE = /need to be online/;

interface Options {
  /** The built program of a device. */
  program: string;
  seed: number;
  /** How often everything is repaired and compared. */
  rounds: number;
}

/**
 * Lets one person use two phones and a browser while everything goes wrong with their server, or
 * between it and them. Again and again everything is repaired, and then all devices must show the
 * same, with everything that was meant to be kept. Rejects with what is wrong. Otherwise returns
 * how many actions there were.
 */
export async function prove({ program, seed, rounds }: Options): Promise<number> {
  const chance = new Chance(seed);
  const server = await serve();
  const { faults } = server;
  let person = await server.signUp('ann');
  const devices = [
    await Device.phone('phone', program, person, chance.one(CLOCKS)),
    await Device.phone('tablet', program, person, chance.one(CLOCKS)),
    await Device.browser('laptop', program, person, chance.one(CLOCKS)),
  ];
  const ledger = new Ledger();
  const story: string[] = [];
  const tell = (...words: unknown[]) =>
    story.push(
      words.map((word) => (typeof word === 'string' ? word : JSON.stringify(word))).join(' '),
    );
  let actions = 0;
  /** The error of a sync that nobody waited for. */
  let failure: Error | undefined;
  const backups: string[] = [];

  /** With `isAlone` the person does nothing else until the screen shows it. */
  async function act(device: Device, isAlone = false): Promise<void> {
    const name = chance.one(acts);
    const [date, tab] = [chance.one(DATES), chance.one(device.tabs)];
    const asked = { date, version: 100 + ++actions, pick: chance.below(1000), tab };
    const action = await device.do(name, asked).catch((error: Error) => {
      if (!TOO_LATE.test(error.message) && !NOT_HERE.test(error.message)) throw error;
    });
    if (!action) return;
    tell(tab ? `${device.name}’s other tab` : device.name, name, action);
    ledger.note(action, device.name, isAlone);
    if (name !== 'removeEntry') return;
    // With an entry goes its portion.
    const portion = { ...action, thing: action.thing.replace('entry', 'portion'), before: null };
    ledger.note(portion, device.name, isAlone);
  }

  async function sync(device: Device) {
    const run = await device.do('sync');
    tell(device.name, 'sync', run);
    return run;
  }

  async function muddle(steps: number, people = devices): Promise<void> {
    const backupAt = chance.below(steps);
    for (const device of people)
      if (device.kind === 'browser') {
        const answers = Array.from({ length: 7 }, () => chance.below(SLOWEST));
        await device.do('meet', { answers });
      }
    for (let step = 0; step < steps; step++) {
      if (failure) throw failure;
      if (step === backupAt) backups.push(await server.copy());
      const device = chance.one(people);
      const kind = chance.below(100);
      if (kind < 60)
        // On a slow line somebody in a browser does the next thing before the last one is saved.
        for (let times = device.kind === 'browser' ? 3 : 1; times > 0; times--)
          await act(device, true);
      else if (kind < 75)
        await Promise.all([device, device, chance.one(people)].map((each) => act(each)));
      else if (kind < 90) sync(device).catch((error) => (failure ??= error));
      else {
        const [name, happen] = chance.one(Object.entries(mishaps));
        tell(device.name, name);
        await happen(faults, device, chance);
      }
    }
  }

  /**
   * Ends all mishaps and syncs until nothing is left to be sent. Returns false if that never
   * happens.
   */
  async function getWell(patients = devices): Promise<boolean> {
    tell('all is well again');
    faults.clear();
    for (const device of patients) {
      await device.do('connect', true);
      await device.do('meet', NO_TROUBLE);
    }
    const sent = () => faults.requests.filter(({ method }) => method !== 'GET').length;
    for (let times = 0, before = -1; times < 300; times++) {
      const runs = [];
      for (const device of patients) runs.push(await sync(device));
      if (runs.every(({ ok }) => ok) && before === sent()) return true;
      before = sent();
      await pause(20);
    }
    for (const device of patients)
      if (device.kind === 'browser') tell(device.name, 'still has', device.waiting);
    return false;
  }

  /**
   * Brings the server back empty or from a backup. Everything that the devices agreed on has to
   * come back from the phones.
   */
  async function loseServer(): Promise<void> {
    const phones = devices.filter(({ kind }) => kind === 'phone');
    // A phone that has changed a setting takes no other value of it for ten seconds. A newer value may
    // then be on the server only, and is lost with it.
    for (const phone of phones) {
      const { versions } = await phone.do('view');
      ledger.note({ thing: 'setting', before: null, after: versions.setting ?? null });
    }
    const backup = chance.one([...backups, undefined]);
    tell('the server comes back', backup ? `as in backup ${backups.indexOf(backup)}` : 'empty');
    await server.comeBack(backup);
    if (!(await person.send('GET', '/auth/me')).ok) {
      person = await server.signUp('ann');
      for (const device of devices) await device.signIn(person);
    }
    // The browser has to wait for the phones. Otherwise somebody could change an old version there,
    // and that would be the latest.
    await muddle(15, phones);
    await getWell(phones);
  }

  async function compare(isLast: boolean): Promise<void> {
    const places = devices.flatMap((device) => device.tabs.map((tab) => ({ device, tab })));
    const views = await Promise.all(places.map(({ device, tab }) => device.do('view', tab)));
    const things = new Set(views.flatMap(({ all }) => Object.keys(all)));
    const differ = [...things].filter(
      (thing) => new Set(views.map(({ all }) => JSON.stringify(all[thing]))).size > 1,
    );
    const wrong = new Set([...ledger.faultsOf(views[0]!), ...differ]);
    // A device keeps its own setting for ten seconds after a change.
    const open = isLast ? '' : 'setting';
    wrong.delete(open);
    if (!wrong.size) return ledger.settle(views[0]!, open);
    const [thing = ''] = wrong;
    const shown = places.map(
      ({ device, tab }, at) => `${device.name} ${tab}: ${JSON.stringify(views[at]!.all[thing])}`,
    );
    const about = story.filter((line) => line.includes(thing) || !line.includes('"thing"'));
    throw new Error([[...wrong].join('; '), ...shown, ...about].join('\n'));
  }

  try {
    for (let round = 1; round <= rounds; round++) {
      await muddle(40);
      const isLast = round === rounds;
      if (isLast) {
        // Changes that wait in a browser have the time of the wrong clock.
        await getWell();
        for (const device of devices) await device.do('wait', 20_000);
        devices.push(await Device.phone('new phone', program, person));
      }
      if (!(await getWell())) throw new Error(`it never ends\n${story.join('\n')}`);
      await compare(isLast);
      if (!isLast && chance.below(2)) await loseServer();
    }
  } catch (error) {
    throw new Error(`Seed ${seed}: ${(error as Error).message}`, { cause: error });
  } finally {
    for (const device of devices) await device.throwAway();
    await server.stop();
  }
  return actions;
}
