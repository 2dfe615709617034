import { rmSync } from 'node:fs';
import { dirname } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { buildDevice } from './build';
import { prove } from './proof';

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
    expect(await prove({ program, seed, rounds: 4 })).toBeGreaterThan(50);
  },
  240_000,
);
