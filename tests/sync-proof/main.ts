import { rmSync } from 'node:fs';
import { dirname } from 'node:path';
import { MINUTE } from '@/domain/lengths-of-time';
import { buildDevice } from './build';
import { prove } from './proof';

/**
 * `npm run proof` runs for a minute. `npm run proof -- 20 4711` runs for 20 minutes and begins with
 * the seed 4711.
 */
const [minutes = 1, seed = Date.now() % 1_000_000] = process.argv.slice(2).map(Number);

const program = await buildDevice();
process.on('exit', () => rmSync(dirname(program), { recursive: true }));
const end = performance.now() + minutes * MINUTE;
for (let run = seed; performance.now() < end; run++)
  console.log(`Seed ${run}: ${await prove({ program, seed: run, rounds: 10 })} actions, all there`);
process.exit();
