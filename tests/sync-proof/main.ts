import { rmSync } from 'node:fs';
import { dirname } from 'node:path';
import { MINUTE } from '@/domain/lengths-of-time';
import { serve } from '../support/serve';
import { buildDevice } from './build';
import { prove } from './proof';
import { correctOften } from './two-tabs';

/**
 * `npm run proof` runs for a minute. `npm run proof -- 20 4711` runs for 20 minutes and begins with
 * the seed 4711. `npm run proof -- tabs 120 4711` lives 120 short stories with two tabs of a browser
 * instead, and also begins with that seed.
 */
const words = process.argv.slice(2);
const isTabs = words[0] === 'tabs';
const [length = isTabs ? 120 : 1, seed = Date.now() % 1_000_000] = words
  .slice(isTabs ? 1 : 0)
  .map(Number);

const program = await buildDevice();
process.on('exit', () => rmSync(dirname(program), { recursive: true }));

async function proveTabs(): Promise<void> {
  const server = await serve();
  const errors = await correctOften(length, { program, server, seed });
  await server.stop();
  for (const { message } of errors) console.log(`${message}\n`);
  console.log(`Something was lost in ${errors.length} of ${length} stories from seed ${seed} on`);
  process.exit(errors.length ? 1 : 0);
}

if (isTabs) await proveTabs();
const end = performance.now() + length * MINUTE;
for (let run = seed; performance.now() < end; run++)
  console.log(`Seed ${run}: ${await prove({ program, seed: run, rounds: 10 })} actions, all there`);
process.exit();
