import { readdir, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { uploadsIn } from '@/domain/item-image';
import { DAY } from '@/domain/lengths-of-time';
import { isUpload } from '@/domain/upload-name';
import type { Context } from './context';
import type { Sql } from './database';
import { unhurried } from './unhurried';
import { takeOutPictures } from './uploads';

/**
 * A picture is deleted if nothing has used it for so many days. Until then, people can import an
 * export again after they have deleted everything, or take a phone online that was away.
 */
const PATIENCE = 30;

/** The server's setting with the unused pictures. */
const UNUSED = 'unused_pictures';
/**
 * Only days on which the server runs count. While it is off nobody can bring a picture's record, and
 * a clock that is set anew would make a picture of today weeks old.
 */
interface Unused {
  /** The date of the last count. */
  on?: string;
  days?: Record<string, number>;
}

const PLACES = [
  ['foods', 'record'],
  ['meals', 'record'],
  ['diary', 'items'],
] as const;
/** How many rows are read at once. Years of days in one piece would keep everybody waiting. */
const ROWS = 100;

interface Row {
  id: number;
  text: string;
}

/** Returns the addresses of all pictures in everybody's data. */
function* usedPictures(sql: Sql): Generator<void, Set<string>> {
  const used = new Set<string>();
  const note = (rows: Pick<Row, 'text'>[]) => {
    for (const { text } of rows) for (const address of uploadsIn(text)) used.add(address);
  };
  note(sql.all('SELECT avatar_url AS text FROM accounts'));
  note(sql.all('SELECT value AS text FROM settings WHERE deleted_at IS NULL'));
  for (const [table, column] of PLACES) {
    const next = `SELECT id, ${column} AS text FROM ${table}
      WHERE id > ? AND deleted_at IS NULL ORDER BY id LIMIT ${ROWS}`;
    for (let rows = sql.all<Row>(next, 0); rows.length;) {
      note(rows);
      yield;
      rows = sql.all<Row>(next, rows.at(-1)!.id);
    }
  }
  return used;
}

/** Deletes pictures that nobody's data has contained for a while. */
export async function deleteUnusedPictures(
  { accounts, config, folder, sql }: Pick<Context, 'accounts' | 'config' | 'folder' | 'sql'>,
  now = Date.now(),
): Promise<void> {
  // Without accounts, only the browser knows which picture is the person's own.
  if (!accounts.exist()) return;
  const used = await unhurried(usedPictures(sql));
  const files = await readdir(join(folder, 'uploads')).catch(() => []);
  const { on, days: before = {} } = JSON.parse(config.get(UNUSED) ?? '{}') as Unused;
  const today = new Date(now).toISOString().slice(0, 10);
  const unused: typeof before = {};
  for (const name of files) {
    if (!isUpload(name) || used.has(`/uploads/${name}`)) continue;
    const days = name in before ? before[name]! + Number(on !== today) : 0;
    if (days < PATIENCE) unused[name] = days;
    else await rm(join(folder, 'uploads', name));
  }
  config.set(UNUSED, JSON.stringify({ on: today, days: unused } satisfies Unused));
}

/** Once a day, makes files of pictures that are in the text of records, and deletes unused files. */
export function tidyPictures(context: Context): void {
  const tidy = () =>
    takeOutPictures(context)
      .then(() => deleteUnusedPictures(context))
      .catch((error) => console.error('[pictures]', error));
  void tidy();
  setInterval(tidy, DAY).unref();
}
