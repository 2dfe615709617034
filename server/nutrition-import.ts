import { readArchive } from '@/domain/archive';
import { decodeText } from '@/domain/decode-text';
import {
  mealOf,
  readHistory,
  type History as Read,
  type HistoryItem,
  type HistorySourceId,
} from '@/domain/nutrition-history';
import type { DateKey, DiaryItem } from '@/domain/records';
import { additionOf, uuidFrom } from '@/domain/restore';
import { finish } from '@/domain/table';
import { momentIn } from '@/domain/zoned-time';
import type { Context } from './context';
import { refuse, refuseFor } from './input';
import type { Clock } from './times';

export interface History {
  file: File;
  source: HistorySourceId;
  mealNames: string[];
  /** The meal names in the person's language. */
  shownNames: string[];
  timezone: string;
  dateFormat: string;
  /** The languages that the person reads. */
  languages: string[];
}

/** No honest file is larger, but a small archive can unpack to far more. */
const LARGEST = 100 * 1024 * 1024;

/** Of an archive the file with the nutrition, and no more of that than anybody could have. */
async function unpack(file: File): Promise<Uint8Array<ArrayBuffer>> {
  const archive = await readArchive(file).catch(() => refuse('server.archive_damaged'));
  const names = [...archive.members.keys()].filter((name) => /\.csv$/i.test(name));
  const name = names.find((one) => /nutrition/i.test(one)) ?? names[0];
  if (!name) return refuse('server.archive_without_nutrition');
  const parts: BlobPart[] = [];
  let size = 0;
  const kept = new WritableStream<Uint8Array<ArrayBuffer>>({
    write(part) {
      size += part.length;
      // What an archive says of its own size may be wrong.
      if (size > LARGEST) throw new Error('too large');
      parts.push(part);
    },
  });
  await archive
    .pour(name, kept)
    .catch(() =>
      size > LARGEST ? refuse('server.too_much', 413) : refuse('server.archive_damaged'),
    );
  return new Uint8Array(await new Blob(parts).arrayBuffer());
}

const isArchive = (bytes: Uint8Array) =>
  String.fromCharCode(...bytes.slice(0, 2)) === 'PK' && bytes[2] === 3;

async function read({ file, source, dateFormat, languages }: History): Promise<Read> {
  const bytes = new Uint8Array(await file.arrayBuffer());
  const text = decodeText(isArchive(bytes) ? await unpack(file) : bytes, languages);
  let found: Read;
  try {
    found = finish(readHistory(source, text, { monthFirst: dateFormat === 'US' }));
  } catch (error) {
    return refuseFor(error);
  }
  return found.items.length || found.unread.length ? found : refuse('server.file_without_food');
}

function byDate(items: HistoryItem[]): Map<DateKey, HistoryItem[]> {
  const days = new Map<DateKey, HistoryItem[]>();
  for (const item of items) days.set(item.date, [...(days.get(item.date) ?? []), item]);
  return new Map([...days].sort(([one], [other]) => (one < other ? -1 : 1)));
}

const hasFood = ({ days }: Context, owner: number) => {
  const dates = new Set(days.list(owner).flatMap((day) => (day.items.length ? day.date : [])));
  return (date: DateKey) => dates.has(date);
};

/** How many unreadable cells a preview lists. */
const MOST_TOLD = 100;

export async function preview(context: Context, owner: number, history: History) {
  const { mealNames, shownNames } = history;
  const { items, unread } = await read(history);
  const dates = [...byDate(items).keys()];
  const unmapped = new Map<string, number>();
  for (const { meal } of items)
    if (!mealOf(meal, mealNames, shownNames).isKnown)
      unmapped.set(meal, (unmapped.get(meal) ?? 0) + 1);
  return {
    items: items.length,
    days: dates.length,
    duplicateDates: dates.filter(hasFood(context, owner)),
    dateRange: { from: dates[0], to: dates.at(-1) },
    unmappedMealLabels: [...unmapped].map(([label, count]) => ({ label, count })),
    mealNames,
    unread: { count: unread.length, first: unread.slice(0, MOST_TOLD) },
    sample: items.slice(0, 5).map(({ date, meal, brand, name, nutrition }) => ({
      ...{ date, meal, brand, name },
      calories: nutrition.calories,
    })),
  };
}

/** A day's entries. The same lines have the same names at every import; two equal ones are still two. */
function entriesOf(
  items: HistoryItem[],
  { mealNames, shownNames, timezone }: History,
): DiaryItem[] {
  const seen = new Map<string, number>();
  return items.map((item) => {
    const { date, meal, time, brand, notes, ...rest } = item;
    const line = JSON.stringify(item);
    const count = (seen.get(line) ?? 0) + 1;
    seen.set(line, count);
    const addedAt = time ? momentIn(timezone, date, time) : undefined;
    return {
      ...rest,
      brand: brand || null,
      notes: notes || null,
      uuid: uuidFrom(`${line} ${count}`),
      meal: mealOf(meal, mealNames, shownNames).meal,
      quantity: 1,
      ...(addedAt && { addedAt }),
    };
  });
}

/** Writes all days of a file or none. What is no food stays as it is on each of them. */
export async function commit(
  context: Context,
  owner: number,
  history: History & { onDuplicate: 'skip' | 'merge' | 'replace' },
) {
  const { sql, days } = context;
  const { onDuplicate } = history;
  const found = byDate((await read(history)).items);
  return sql.write(() => {
    const clock: Clock = { now: sql.tick(), behind: 0 };
    const result = { imported: 0, merged: 0, replaced: 0, totalItems: 0 };
    const exists = hasFood(context, owner);
    for (const [date, lines] of found) {
      const isThere = exists(date);
      if (isThere && onDuplicate === 'skip') continue;
      const there = days.get(owner, date);
      const old = isThere && onDuplicate === 'replace' ? there!.items.map(({ uuid }) => uuid) : [];
      const isGone = (uuid: string) => old.includes(uuid) || days.isDeleted(owner, date, uuid);
      const day = { date, items: entriesOf(lines, history) };
      const { items = [] } = additionOf(day, there, isGone) ?? {};
      if (!items.length) continue;
      days.save(owner, date, { items, deleted_uuids: { items: old } }, clock);
      result[isThere ? (onDuplicate === 'merge' ? 'merged' : 'replaced') : 'imported'] += 1;
      result.totalItems += items.length;
    }
    return result;
  });
}
