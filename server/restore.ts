import type { Item } from '@/domain/food-ref';
import type { DateKey, DayTimes } from '@/domain/records';
import {
  additionOf,
  isFastRestored,
  replacesExisting,
  knownAgain,
  ExportedIds,
  type ExportedDay,
} from '@/domain/restore';
import { fromJson } from '@/domain/wire';
import { addToCatalogue } from './catalogue';
import type { Context } from './context';
import { readAll, date, list, maybe, record } from './input';
import type { StoredRecord } from './records';
import type { RecordTable } from './shapes';
import { directChange, type Clock } from './times';

type Row = Record<string, unknown>;

const rows = maybe(list(record));
const shape = {
  foodList: rows,
  meals: rows,
  recipes: rows,
  diary: rows,
  activity: rows,
  fasts: rows,
  wellness: rows,
  workouts: rows,
};

const EVER = ['0000-00-00', '9999-99-99'] as const;

/** Returns whether a record still has its content. Of an erased one only the id is left. */
const isWhole = (row?: StoredRecord): row is StoredRecord =>
  !!row && ('name' in row || 'start_at' in row);

/**
 * Converts an exported record to the form in which clients send it. An export has a picture's full
 * address, and a food's categories as a list.
 */
function wired(row: Row): Row {
  const picture = String(row.imgUrl || row.img_url || '');
  const categories = row.categories ? fromJson<unknown[]>(row.categories, []) : null;
  const [category = row.category] = categories ?? [];
  return {
    ...row,
    category,
    ...(categories && { categories }),
    img_url: picture.replace(/^https?:\/\/.*?(?=\/uploads\/)/, ''),
  };
}

/**
 * Adds an export to somebody's data and removes nothing. If a record is still there, the later
 * version stays. If it was deleted since then, it comes back.
 */
export function restoreExport(context: Context, owner: number, body: Row, clock: Clock) {
  const { records, days, wellness } = context;
  const exported = readAll(body, shape);

  /** Finds the version of an exported record that is here, also under another number. */
  function findAgain(table: RecordTable) {
    const there = records[table].changedSince(owner, -1).filter(isWhole);
    return knownAgain(there.map((one) => ({ ...one, server_id: one.id })));
  }

  function restoreRecords(table: RecordTable, exported: Row[]): number[] {
    if (!exported.length) return [];
    const items = records[table];
    const find = findAgain(table);
    return exported.map((row) => {
      // A row without an id is always a new record.
      const made = row.created_at ?? row.name ?? row.start_at;
      const key = row.id ? `export:${row.id}:${made}` : undefined;
      const there = [find(row), items.known(owner, key)].find(isWhole);
      if (there && !replacesExisting(row, there)) return there.id;
      if (there) {
        const change = { ...(there.deleted_at ? directChange(row) : row), deleted_at: null };
        return items.change(owner, there.id, change, clock)!.row.id;
      }
      // The export says when the record was changed, so a newer one here stays.
      const dated = { ...row, client_now: row.updated_at };
      // On the phones, entries still refer to the number that a lost server gave.
      const before = row.server_id === undefined ? row.id : row.server_id;
      const { id } =
        table === 'foods' || table === 'meals'
          ? addToCatalogue(context, table, owner, dated, clock, { isNew: !row.id, id: before })
          : items.create(owner, directChange(dated), clock, { id: before });
      items.remember(owner, key, id);
      return id;
    });
  }

  const links = new ExportedIds<number>();
  function restoreCatalogue(table: 'foods' | 'meals', exported: Row[]): void {
    const here = restoreRecords(table, exported.map(wired));
    for (const [place, row] of exported.entries()) links.add(table, row, here[place]!);
  }
  const link = (item: Item, id: number | null = null) =>
    ({
      ...item,
      ...('id' in item && { id }),
      ...('food_server_id' in item && { food_server_id: id }),
    }) as Item;
  const dish = (row: Row) => ({
    ...row,
    items: fromJson<Item[]>(row.items, [])
      .filter((item) => typeof item === 'object' && item !== null)
      .map((item) => links.relink(item, link)),
  });

  function restoreDay(row: Row): void {
    const { date: key } = readAll(row, { date });
    const there = days.get(owner, key);
    const isDeleted = (uuid: string) => days.isDeleted(owner, key, uuid);
    const addition = additionOf(row as unknown as ExportedDay, there, isDeleted);
    if (!addition) return;
    const { completed_at, completed_meals, ...fields } = addition;
    // An addition has null where the day lacks nothing. For `save`, null would delete the value.
    const change = Object.fromEntries(Object.entries(fields).filter(([, value]) => value !== null));
    const items = addition.items.map((item) => links.relink(item, link));
    // If the day is new here, a phone may still send a weight or a note that is later than this one.
    const isNew = !days.has(owner, key);
    const updated_at = isNew ? String(row.updated_at ?? '') : '';
    const times = {
      notes_updated_at: isNew ? String(row.notes_updated_at || updated_at) : '',
    } satisfies Omit<DayTimes, 'edited_at' | 'body_stats_at'>;
    days.save(owner, key, { ...change, items, updated_at, ...times }, clock);
    mark(key, undefined, completed_at);
    for (const slot of completed_meals) mark(key, slot, String(row.updated_at ?? ''));
  }
  function mark(key: DateKey, slot: number | undefined, at: string | null): void {
    if (at !== null) days.mark(owner, key, { slot, completed: true, at }, clock);
  }

  restoreCatalogue('foods', exported.foodList ?? []);
  restoreCatalogue('meals', (exported.meals ?? []).map(dish));
  const recipes = (exported.recipes ?? []).map((row) => ({ ...dish(row), is_recipe: 1 }));
  restoreCatalogue('meals', recipes);
  for (const day of exported.diary ?? []) restoreDay(day);
  restoreRecords('activity', exported.activity ?? []);
  let isFasting = records.fasts.list(owner).some(({ end_at }) => !end_at);
  const fasts = (exported.fasts ?? []).filter((fast) => {
    const comes = isFastRestored(fast, isFasting);
    isFasting ||= comes && !fast.end_at;
    return comes;
  });
  restoreRecords('fasts', fasts);
  // An export doesn't say when something was measured. What is here may be newer, so it stays.
  const named = (row: object) => {
    const { date, source, metric_type, source_id } = row as Row;
    return [source, source_id ?? [date, metric_type]].join(' ');
  };
  const missing = (exported: Row[] | null, there: object[]) => {
    const known = new Set(there.map(named));
    return (exported ?? []).filter((row) => !known.has(named(row)));
  };
  for (const reading of missing(exported.wellness, wellness.between(owner, ...EVER)))
    wellness.put(owner, reading, clock);
  for (const workout of missing(exported.workouts, wellness.workouts(owner, ...EVER)))
    wellness.putWorkout(owner, workout, clock);
  return Object.fromEntries(
    Object.entries(exported).map(([name, list]) => [name, list?.length ?? 0]),
  );
}
