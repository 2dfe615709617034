/*
 * Imports a large CSV file for one user while another keeps asking for a day of the diary, and
 * reports the slowest of those answers. The baseline is the same request made before the import
 * starts.
 */
import { addDays } from '@/domain/dates';
import { serve, type Client } from '../tests/support/serve';
import type { Figure } from './figure';
import { time } from './phone';

const LINES = 200_000;
const DAYS = 3650;

/** Ten years of meals, with 55 lines a day. */
function history(): File {
  const lines = Array.from({ length: LINES }, (_, n) => {
    const food = `Food ${n % 997},Green Valley,1,cup,${n % 700},10.5,3.2,8.1,2,3,120,1.2,08:30`;
    return `${addDays('2017-01-01', n % DAYS)},Breakfast,${food},`;
  });
  // The header has to be one line, so the break and its indent are removed. Its 16 titles match
  // the fields of a line in order; the comma at the end of each line leaves Notes empty.
  const titles =
    `Date,Meal,Name,Brand,Quantity,Unit,Calories,Carbs (g),Fat (g),Protein (g),Fiber (g),
    Sugar (g),Sodium (mg),Saturated Fat (g),Time,Notes`.replace(/\n\s*/, '');
  return new File([[titles, ...lines].join('\n')], 'years.csv');
}

async function importHistory({ url, headers }: Client, file: File): Promise<void> {
  const body = new FormData();
  for (const [name, value] of Object.entries({ file, source: 'spreadsheet', timezone: 'UTC' }))
    body.append(name, value);
  const path = `${url}/api/nutrition-import/commit`;
  const answer = await fetch(path, { method: 'POST', headers, body });
  if (!answer.ok) throw new Error(await answer.text());
}

/** Other people can use the server during a long import. */
export const importing: Figure = {
  what: `Somebody’s diary at its slowest, while another one’s ${LINES} lines are imported`,
  beside: 'the same while nothing else happens',
  unit: 'ms',
  atMost: 1,
  plus: 500,
  async measure() {
    const server = await serve();
    const [ada, ben] = [await server.signUp('Ada'), await server.signUp('Ben')];
    const open = () => time(() => ben.get('/diary/2026-12-31'));
    const file = history();
    // This request only warms up. The next one is the baseline.
    await open();
    const baseline = await open();

    let value = 0;
    let isDone = false;
    const done = importHistory(ada, file).finally(() => (isDone = true));
    // Requests follow one another without a pause until the import settles, and only the slowest
    // counts.
    while (!isDone) value = Math.max(value, await open());
    await done;
    await server.stop();
    return { value, baseline };
  },
};
