import { MINUTE, SECOND } from '@/domain/lengths-of-time';
import { pause } from '@/platform/pause';
import type { serve } from '../support/serve';
import { Chance } from './chance';
import { Device } from './devices';
import { TOO_LATE } from './ledger';
import { HASTE, NO_TROUBLE } from './line';
import type { ActName, Version } from './person';
import type { View } from './view';

const DATE = '2026-03-05';
const CORRECTIONS: ActName[] = ['changeEntry', 'correctPortion', 'correctDrink', 'note', 'weigh'];
const DELETIONS: ActName[] = ['removeEntry', 'undrink'];
/** In milliseconds. Every second clock is wrong. */
const CLOCKS = [0, 0, 20 * MINUTE, -20 * MINUTE];
/** In milliseconds of a browser, which hurries. */
const SLOWEST = { answer: 5 * SECOND, person: 3 * SECOND };

interface Options {
  /** The built program of a device. */
  program: string;
  server: Awaited<ReturnType<typeof serve>>;
  seed: number;
}

/**
 * Lets somebody correct one day in two tabs of a browser, with seconds between, while answers take
 * seconds. In the end both tabs must show what was typed last, in each field. Rejects with what
 * they show instead.
 */
async function correctInTwoTabs({ program, server, seed }: Options): Promise<void> {
  const chance = new Chance(seed);
  const person = await server.signUp(`ann${seed}`);
  const food = { name: 'Food', nutrition: { calories: 100 }, source: 'lunch' };
  await person.put(`/diary/${DATE}`, {
    items: [{ uuid: `lunch ${seed}`, meal: 1, portion: 100, notes: 'first', ...food }],
    water: [{ uuid: `glass ${seed}`, amount: 1, time: '08:00' }],
    notes: 'first',
    body_stats: { weight: 1 },
  });
  const ahead = chance.one(CLOCKS);
  const laptop = await Device.browser('laptop', program, person, ahead);
  const story = [`the clock is ahead by ${ahead / MINUTE} minutes`];
  /** What has to be there in the end. */
  const typed = new Map<string, Version>();
  let closed: number | undefined;

  async function reopen(): Promise<void> {
    if (closed === undefined) return;
    story.push(`tab ${closed} opens`);
    await laptop.do('openTab', closed);
    closed = undefined;
  }
  async function close(tab: number): Promise<void> {
    await reopen();
    story.push(`tab ${tab} closes`);
    await laptop.do('closeTab', tab);
    closed = tab;
    if (chance.below(2)) await reopen();
  }

  async function correct(tab: number, version: number): Promise<void> {
    const name = chance.one(chance.below(25) ? CORRECTIONS : DELETIONS);
    const asked = { date: DATE, version, pick: chance.below(1000), tab };
    const action = await laptop.do(name, asked).catch((error: Error) => {
      if (!TOO_LATE.test(error.message)) throw error;
    });
    if (!action) return;
    const { thing, before, after } = action;
    story.push(`tab ${tab}: ${thing}: ${before} → ${after}`);
    // A deletion wins over later corrections in the other tab.
    if (typed.get(thing) !== null) typed.set(thing, after);
    if (name === 'removeEntry') typed.set(thing.replace('entry', 'portion'), null);
  }

  const faultsOf = ({ versions }: View) =>
    [...new Set([...typed.keys(), ...Object.keys(versions)])].flatMap((thing) => {
      const [shown, wanted] = [versions[thing] || null, typed.get(thing) || null];
      return shown === wanted ? [] : [`${thing} is ${shown} instead of ${wanted}`];
    });

  try {
    const { versions } = await laptop.do('view');
    for (const [thing, version] of Object.entries(versions)) typed.set(thing, version);
    const answers = Array.from({ length: 7 }, () => chance.below(SLOWEST.answer));
    await laptop.do('meet', { answers });
    const end = 109 + chance.below(8);
    for (let version = 101; version < end; version++) {
      const tab = chance.below(2);
      if (!chance.below(12)) await close(tab);
      else await correct(tab === closed ? 1 - tab : tab, version);
      await pause(chance.below(SLOWEST.person) / HASTE);
    }
    await reopen();
    await laptop.do('meet', NO_TROUBLE);
    for (let times = 0; !(await laptop.do('sync')).ok; times++) {
      if (times > 300)
        throw new Error(['it never ends', JSON.stringify(laptop.waiting), ...story].join('\n'));
      await pause(20);
    }
    const views = [await laptop.do('view', 0), await laptop.do('view', 1)];
    const faults = new Set(views.flatMap(faultsOf));
    if (faults.size) throw new Error([[...faults].join('; '), ...story].join('\n'));
  } catch (error) {
    throw new Error(`Seed ${seed}: ${(error as Error).message}`, { cause: error });
  } finally {
    await laptop.throwAway();
  }
}

/**
 * Lives as many such stories, each with the next seed, a few at a time. Returns the errors of those
 * in which something was lost.
 */
export async function correctOften(
  count: number,
  { seed: first, ...options }: Options,
): Promise<Error[]> {
  const errors: Error[] = [];
  let lived = 0;
  async function live(): Promise<void> {
    while (lived < count)
      await correctInTwoTabs({ ...options, seed: first + lived++ }).catch((error: Error) =>
        errors.push(error),
      );
  }
  await Promise.all([live(), live(), live(), live()]);
  return errors;
}
