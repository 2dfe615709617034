/*
 * Gathers the figures, picks those whose names contain all words of the command line, then
 * measures and prints them one after another, so that they do not slow each other down. The exit
 * code is 0 only if something was measured and nothing went over its limit.
 */
import { away } from './away';
import { backup } from './backup';
import type { Figure } from './figure';
import { firstVisit } from './first-visit';
import { idling } from './idle';
import { importing } from './importing';
import { restoring } from './restoring';
import { opening } from './opening';
import { phoneData } from './phone-data';
import { script } from './script';
import { statistics } from './statistics';
import { syncing } from './sync';
import { typing } from './typing';

/**
 * `npm run bench` measures all figures, `npm run bench -- opening` those with this word in their
 * name.
 */
const figures: Figure[] = [
  ...opening,
  firstVisit,
  away,
  script,
  typing,
  ...phoneData,
  backup,
  restoring,
  ...statistics,
  importing,
  ...syncing,
  ...idling,
];

const words = process.argv.slice(2).map((word) => word.toLowerCase());
/**
 * Without words every() is true, so all figures are wanted.
 */
const wanted = figures.filter(({ what }) =>
  words.every((word) => what.toLowerCase().includes(word)),
);

let slow = false;
for (const { what, beside, unit, atMost, plus = 0, measure } of wanted) {
  const { value, baseline } = await measure();
  // A baseline of 300 ms with atMost 2 and plus 1200 allows 1800 ms. A NaN compares as false and
  // so counts as too slow.
  const isFastEnough = value <= baseline * atMost + plus;
  slow ||= !isFastEnough;
  const amount = (number: number) => `${number.toFixed(1)} ${unit}`;
  const limit = `${atMost} ×${plus ? ` plus ${plus} ${unit}` : ''}`;
  console.log(`${isFastEnough ? '✓' : '✗'} ${what}: ${amount(value)}`);
  console.log(
    `    ${(value / baseline).toFixed(1)} × ${beside} (${amount(baseline)}); at most ${limit}`,
  );
}
if (!wanted.length) console.error('No figure has that name.');
// Exiting here also runs the handler that closes the shared phone and removes its folder.
process.exit(slow || !wanted.length ? 1 : 0);
