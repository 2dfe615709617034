/*
 * Runs the random story of three devices with a fixed and a changing seed, then the stories of two
 * tabs, all with one built program.
 */
import { rmSync } from 'node:fs';
import { dirname } from 'node:path';
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest';
import { buildDevice } from './build';
import { serve } from '../support/serve';
import { prove } from './proof';
import { correctOften } from './two-tabs';

let program: string;
beforeAll(async () => void (program = await buildDevice()), 60_000);
afterAll(() => rmSync(dirname(program), { recursive: true }));

// A failure names its seed: `npm run proof -- 1 SEED` tries that one again.
test.concurrent.each([
  ['as always', 4711],
  ['as never before', Date.now() % 1_000_000],
])(
  'whatever happens to three devices, they end with the same data and nothing is lost (%s)',
  async (_, seed) => {
    // `prove` rejects if anything is lost. The number only shows that enough was tried: about 24
    // of 40 steps in each round act at least once.
    expect(await prove({ program, seed, rounds: 4 })).toBeGreaterThan(50);
  },
  240_000,
);

test('what somebody types last in one of two tabs stays', async () => {
  const server = await serve();
  onTestFinished(server.stop);
  expect(await correctOften(4, { program, server, seed: 4711 })).toEqual([]);
}, 120_000);
