import { readArchive } from '@/domain/archive';
import { diaryTable } from '@/domain/csv-exports';
import { decodeText } from '@/domain/decode-text';
import {
  mealMeant,
  readHistory,
  type History as Read,
  type HistoryItem,
  type HistorySourceId,
  type Unread,
  unitFromFile,
} from '@/domain/nutrition-history';
import type { DateKey, DiaryItem } from '@/domain/records';
import { additionOf, uuidFrom } from '@/domain/restore';
import { dateIn, momentIn } from '@/domain/zoned-time';
import type { Context } from './context';
import { refuse, refuseFor } from './input';
import type { Clock } from './times';
import { unhurried } from './unhurried';

export interface HistoryImport {
  file: File;
  source: HistorySourceId;
  mealNames: string[];
  /** The meal names in the person's language. */
  shownNames: string[];
  timezone: string;
  dateFormat: string;
  /** The languages that the person reads. The first is the one of the app. */
  languages: string[];
}

/** No honest file is larger or has more lines, but a small archive can unpack to far more. */
const LARGEST = 60 * 1024 * 1024;
const MOST_LINES = 500_000;

function isTooMuch(text: string): boolean {
  if (text.length > LARGEST) return true;
  let lines = 0;
  for (const _ of text.matchAll(/\r\n?|\n/g)) if (++lines > MOST_LINES) return true;
  return false;
}

/**
 * Returns the file with the nutrition from an archive. A file that is larger than anybody's can be
 * is refused.
 */
async function unpack(file: File): Promise<Uint8Array<ArrayBuffer>> {
  const archive = await readArchive(file).catch(() => refuse('server.archive_damaged'));
  const names = [...archive.members.keys()].filter((name) => /\.csv$/i.test(name));
  const name = names.find((one) => /nutrition/i.test(one)) ?? names[0];
  const isSpreadsheet = ['xl/workbook.xml', 'content.xml'].some((one) => archive.members.has(one));
  if (isSpreadsheet) return refuse('server.spreadsheet_not_csv');
  if (!name) return refuse('server.archive_without_nutrition');
  const parts: BlobPart[] = [];
  let size = 0;
  const target = new WritableStream<Uint8Array<ArrayBuffer>>({
    write(part) {
      size += part.length;
      // What an archive says of its own size may be wrong.
      if (size > LARGEST) throw new Error('too large');
      parts.push(part);
    },
  });
  await archive
    .pour(name, target)
    .catch(() =>
      size > LARGEST ? refuse('server.too_much', 413) : refuse('server.archive_damaged'),
    );
  return new Uint8Array(await new Blob(parts).arrayBuffer());
}

const isArchive = (bytes: Uint8Array) =>
  String.fromCharCode(...bytes.slice(0, 2)) === 'PK' && bytes[2] === 3;

/** Reads the file, and returns by which names it may call the person's meals. */
async function read(history: HistoryImport): Promise<Read & Pick<HistoryImport, 'shownNames'>> {
  const { file, source, dateFormat, timezone, languages, mealNames } = history;
  const bytes = new Uint8Array(await file.arrayBuffer());
  const text = decodeText(isArchive(bytes) ? await unpack(file) : bytes, languages);
  if (isTooMuch(text)) refuse('server.too_much', 413);
  let found: Read;
  try {
    const habits = {
      monthFirst: dateFormat === 'US',
      today: dateIn(timezone, Date.now()),
      language: languages[0] ?? '',
    };
    found = await unhurried(readHistory(source, text, habits));
  } catch (error) {
    return refuseFor(error);
  }
  if (!found.items.length && !found.unread.length) refuse('server.file_without_food');
  // The table that the app itself makes of a diary has numbers for the meals.
  const isOwn = text.startsWith(diaryTable.header.trimEnd());
  const shownNames = isOwn ? mealNames.map((_, place) => String(place)) : history.shownNames;
  return { ...found, shownNames };
}

function byDate(items: HistoryItem[]): Map<DateKey, HistoryItem[]> {
  const days = new Map<DateKey, HistoryItem[]>();
  for (const item of items) {
    const day = days.get(item.date);
    if (day) day.push(item);
    else days.set(item.date, [item]);
  }
  return new Map([...days].sort(([one], [other]) => (one < other ? -1 : 1)));
}

/** Returns the dates on which somebody has logged food. */
const datesWithFood = ({ sql }: Context, owner: number) =>
  new Set(
    sql
      .all<{ date: DateKey }>(
        "SELECT date FROM diary WHERE owner = ? AND deleted_at IS NULL AND items <> '[]'",
        owner,
      )
      .map(({ date }) => date),
  );

/** How many different problems a preview lists, and for each one how many lines. */
const MOST_TOLD = 100;
const MOST_LINES_TOLD = 3;

/** Returns each problem once, because a year has a thousand tablets without energy. */
function problemsOf(unread: readonly Unread[]) {
  const problems = new Map<string, Unread & { count: number; lines: number[] }>();
  for (const one of unread) {
    const said = JSON.stringify([one.key, one.values]);
    const known = problems.get(said);
    if (!known) problems.set(said, { ...one, count: 1, lines: [one.line] });
    else if (++known.count <= MOST_LINES_TOLD) known.lines.push(one.line);
  }
  return [...problems.values()];
}

export async function previewHistory(context: Context, owner: number, history: HistoryImport) {
  const { mealNames } = history;
  const { items, unread, unused, shownNames } = await read(history);
  const dates = [...byDate(items).keys()];
  const known = datesWithFood(context, owner);
  const labels = new Map<string, number>();
  for (const { meal } of items) labels.set(meal, (labels.get(meal) ?? 0) + 1);
  const unmapped = [...labels].filter(
    ([label]) => !mealMeant(label, mealNames, shownNames).isKnown,
  );
  // The only column of a spreadsheet with names may be called "Comida" or "Meal", and contain foods.
  const areFoods =
    history.source === 'spreadsheet' &&
    unmapped.length === labels.size &&
    items.every(({ meal, name }) => meal === name);
  return {
    items: items.length,
    days: dates.length,
    duplicateDates: dates.filter((date) => known.has(date)),
    dateRange: { from: dates[0], to: dates.at(-1) },
    unmappedMealLabels: areFoods ? [] : unmapped.map(([label, count]) => ({ label, count })),
    mealNames,
    unread: { count: unread.length, first: problemsOf(unread).slice(0, MOST_TOLD) },
    unusedColumns: unused,
    sample: items.slice(0, 5).map(({ date, meal, brand, name, nutrition }) => ({
      date,
      meal: areFoods ? '' : meal,
      brand,
      name,
      calories: nutrition.calories,
    })),
  };
}

type Day = [date: DateKey, entries: DiaryItem[]];

/**
 * Makes the entries of each day. The same line gets the same uuid at every import; two equal lines get two.
 */
function* entriesOf(
  days: Map<DateKey, HistoryItem[]>,
  { mealNames, shownNames, timezone }: HistoryImport,
): Generator<void, Day[]> {
  const found: Day[] = [];
  for (const [date, lines] of days) {
    const seen = new Map<string, number>();
    const entries: DiaryItem[] = [];
    for (const item of lines) {
      const { date: _, meal, time, brand, notes, ...rest } = item;
      const line = JSON.stringify(item);
      const count = (seen.get(line) ?? 0) + 1;
      seen.set(line, count);
      const addedAt = time.includes('T') ? time : time && momentIn(timezone, date, time);
      entries.push({
        ...rest,
        unit: unitFromFile(rest.unit),
        brand: brand || null,
        notes: notes || null,
        uuid: uuidFrom(`${line} ${count}`),
        meal: mealMeant(meal, mealNames, shownNames).meal,
        quantity: 1,
        ...(addedAt && { addedAt }),
      });
      yield;
    }
    found.push([date, entries]);
  }
  return found;
}

/**
 * In milliseconds. For this long, days are written in one transaction. One for each day would take
 * much longer.
 */
const STEP = 10;

/**
 * Imports the days of a file, some at a time. If this breaks off, the person can import the file again:
 * nothing is added twice. Apart from food, the days stay as they are.
 */
export async function importHistory(
  context: Context,
  owner: number,
  history: HistoryImport & { onDuplicate: 'skip' | 'merge' | 'replace' },
) {
  const { accounts, sql, days } = context;
  const { onDuplicate } = history;
  const { items, shownNames } = await read(history);
  const left = await unhurried(entriesOf(byDate(items), { ...history, shownNames }));
  const result = { imported: 0, merged: 0, replaced: 0, totalItems: 0 };

  function save([date, entries]: Day, clock: Clock): void {
    const there = days.get(owner, date);
    const isThere = !!there?.items.length;
    if (isThere && onDuplicate === 'skip') return;
    const old = isThere && onDuplicate === 'replace' ? there.items.map(({ uuid }) => uuid) : [];
    const isGone = (uuid: string) => old.includes(uuid) || days.isDeleted(owner, date, uuid);
    const { items = [] } = additionOf({ date, items: entries }, there, isGone) ?? {};
    if (!items.length) return;
    days.save(owner, date, { items, deleted_uuids: { items: old } }, clock);
    result[isThere ? (onDuplicate === 'merge' ? 'merged' : 'replaced') : 'imported'] += 1;
    result.totalItems += items.length;
  }
  function* saveAll(): Generator<void, void> {
    while (left.length) {
      sql.write(() => {
        // The account may have been deleted in the meantime.
        if (!accounts.isThere(owner)) refuse('server.sign_in_first', 401);
        const clock = { now: sql.tick(), behind: 0 };
        const end = performance.now() + STEP;
        while (left.length && performance.now() < end) save(left.pop()!, clock);
      });
      yield;
    }
  }
  await unhurried(saveAll());
  return result;
}
