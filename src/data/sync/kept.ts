import { getMeta, serverNowIso, setMeta } from '@/db';
import { fromJson, type WireDay, type WireSetting } from '@/domain/wire';
import { ask } from './ask';
import { withHeard } from './heard';
import { noteNews } from './news';
import type { Refusals } from './push';
import { CURSOR, take, type Changes } from './take';
import type { Task } from './task';

/**
 * A pull leaves a row as it is here while the server has still to hear of a change to it. What others
 * did to that row meanwhile comes with no later pull, so it is fetched once the change has gone up.
 */
const KEY = 'kept_rows';

/** So many come quicker with a pull from the beginning. */
const MANY = 100;

/** Each as "diary/2026-03-05" or "settings/energyUnit". */
const readKept = async () => fromJson<string[]>(await getMeta(KEY), []);
const writeKept = (kept: Iterable<string>) => setMeta(KEY, JSON.stringify([...kept]));

interface Row {
  key?: string;
  date?: string;
}

/** Of all other rows one version counts, and the answer to the next push says if it is the server's. */
const FETCHED = ['diary', 'settings'];

export async function noteKept(table: keyof Changes, rows: Row[]): Promise<void> {
  if (!rows.length || !FETCHED.includes(table)) return;
  const places = rows.map(({ key, date }) => `${table}/${key ?? date}`);
  await writeKept(new Set([...(await readKept()), ...places]));
}

export async function fetchKept(task: Task, refusals: Refusals): Promise<void> {
  const left = new Set(await readKept());
  const tableOf = (place: string) => place.split('/')[0] as keyof Changes;
  const due = [...left].filter((place) => !refusals.has(tableOf(place)));
  if (due.length > MANY) {
    await setMeta(CURSOR, '');
    return void (await writeKept([...left].filter((place) => !due.includes(place))));
  }
  for (const place of due) {
    const rows = await find(task, place);
    const applied = await take[tableOf(place)](rows as never[], task);
    if (!task.current()) return;
    noteNews(tableOf(place), rows);
    if (!applied?.kept.length) left.delete(place);
    await writeKept(left);
  }
}

/** As a pull would bring it. A server that has lost the newer version must not give an old one. */
async function find(task: Task, place: string): Promise<object[]> {
  const [table, key = ''] = place.split('/');
  if (table === 'diary') return [await ask<WireDay>(task, 'GET', await withHeard(`/api/${place}`))];
  const path = await withHeard('/api/settings');
  const { [key]: value } = await ask<Record<string, unknown>>(task, 'GET', path);
  const setting: WireSetting = { key, value: JSON.stringify(value), updated_at: serverNowIso() };
  return value === undefined ? [] : [setting];
}
