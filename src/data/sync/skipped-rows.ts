import { getMeta, setMeta } from '@/db';
import { fromJson, type WireDay, type WireSetting } from '@/domain/wire';
import { serverNowIso } from '@/platform/server-clock';
import { ask } from './ask';
import { withHeard } from './heard';
import { noteNews } from './news';
import type { RefusedTables } from './push';
import { PULLED_UP_TO, storeRows, type Changes } from './take';
import type { Task } from './task';

/**
 * If a row was changed here and on the server, a pull leaves it as it is here until the change has
 * been sent. The next pull doesn't bring the server's version again, so its place is noted here and
 * it is fetched separately.
 */
const KEY = 'kept_rows';

/** More rows than this come faster with a pull from the beginning. */
const MANY = 100;

/** Returns places such as "diary/2026-03-05" or "settings/energyUnit". */
const readSkipped = async () => fromJson<string[]>(await getMeta(KEY), []);
const writeSkipped = (places: Iterable<string>) => setMeta(KEY, JSON.stringify([...places]));

interface Row {
  key?: string;
  date?: string;
}

/**
 * Only days and settings need this. Of other rows one whole version counts, and the answer to the
 * next push contains it.
 */
const FETCHED = ['diary', 'settings'];

export async function noteSkipped(table: keyof Changes, rows: Row[]): Promise<void> {
  if (!rows.length || !FETCHED.includes(table)) return;
  const places = rows.map(({ key, date }) => `${table}/${key ?? date}`);
  await writeSkipped(new Set([...(await readSkipped()), ...places]));
}

export async function fetchSkipped(task: Task, refusals: RefusedTables): Promise<void> {
  const left = new Set(await readSkipped());
  const tableOf = (place: string) => place.split('/')[0] as keyof Changes;
  const due = [...left].filter((place) => !refusals.has(tableOf(place)));
  if (due.length > MANY) {
    await setMeta(PULLED_UP_TO, '');
    return void (await writeSkipped([...left].filter((place) => !due.includes(place))));
  }
  for (const place of due) {
    const rows = await find(task, place);
    const applied = await storeRows[tableOf(place)](rows as never[], task);
    if (!task.current()) return;
    noteNews(tableOf(place), rows);
    if (!applied?.unsent.length) left.delete(place);
    await writeSkipped(left);
  }
}

/**
 * Fetches a row in the form in which a pull brings it. The request says what the phone has heard,
 * so that a server which has lost the newer version doesn't return an old one.
 */
async function find(task: Task, place: string): Promise<object[]> {
  const [table, key = ''] = place.split('/');
  if (table === 'diary') return [await ask<WireDay>(task, 'GET', await withHeard(`/api/${place}`))];
  const path = await withHeard('/api/settings');
  const { [key]: value } = await ask<Record<string, unknown>>(task, 'GET', path);
  const updated_at = serverNowIso();
  const deleted_at = value === null ? updated_at : null;
  const setting: WireSetting = { key, value: JSON.stringify(value), updated_at, deleted_at };
  return value === undefined ? [] : [setting];
}
