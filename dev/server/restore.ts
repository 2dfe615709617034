/*
 * Merges an exported set of lists into one owner's data. Catalogue rows are matched to existing
 * records or created, and `ids` remembers which id each one has now; meals and diary days then
 * have their items pointed at those ids. That makes the order of the steps at the end of `restore`
 * part of how it works. Derived keys and uuids let a second run find what the first one added.
 */
import { createHash } from 'node:crypto';
import type { DateKey } from '@/domain/records';
import { addToCatalogue } from './catalogue';
import type { Context } from './context';
import { all, date, list, maybe, parseJson, record } from './input';
import type { Table } from './shapes';
import { direct, type Clock } from './times';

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

const parsed = (value: unknown): unknown => {
  try {
    // A list may arrive as JSON text or already parsed. Text that can't be parsed becomes null,
    // which `listOf` turns into an empty list.
    return typeof value === 'string' ? parseJson(value) : value;
  } catch {
    return null;
  }
};
const listOf = (value: unknown) => {
  const known = parsed(value);
  return Array.isArray(known) ? (known as Row[]) : [];
};
/** Nothing stands for an entry that isn't there. */
const entriesOf = (value: unknown) =>
  listOf(value).filter((entry) => typeof entry === 'object' && entry !== null);

/** Not a record that was erased for good. */
const isWhole = (row?: Row) => !!row && ('name' in row || 'start_at' in row);

/** Exports hold what screens hold: a picture's full address, and a food's category as a list. */
function wired(row: Row): Row {
  // Cuts scheme and host off in front of `/uploads/a.jpg`, so the picture is looked for on this
  // server. An address without `/uploads/` stays whole.
  const picture = String(row.imgUrl || row.img_url || '');
  // `["Fruit", "Snack"]` gives "Fruit"; a missing or empty list leaves the row's own `category`.
  const [category = row.category] = listOf(row.categories);
  return { ...row, category, img_url: picture.replace(/^https?:\/\/.*?(?=\/uploads\/)/, '') };
}

/** The same every time, so that restoring twice adds nothing. */
function uuidFrom(text: string): string {
  const hex = createHash('sha256').update(text).digest('hex');
  // Uses the first 32 of the 64 hex digits, grouped 8-4-4-4-12.
  return hex.replace(/^(.{8})(.{4})(.{4})(.{4})(.{12}).*$/, '$1-$2-$3-$4-$5');
}

/**
 * Adds an export to what somebody has and removes nothing: of a record that is still there the later
 * version stays, one that was deleted since comes back.
 */
export function restore(context: Context, owner: number, body: Row, clock: Clock) {
  const { records, days, wellness } = context;
  const exported = all(body, shape);

  function restoreRecord(table: Table, row: Row): number {
    const items = records[table];
    const client_key = `export:${row.id}:${row.created_at}`;
    // An id alone proves nothing, as another server may have given the same number to another
    // record; the creation time has to agree too. Failing that, `client_key` finds what an earlier
    // restore created.
    const namesake = items.find(owner, row.id);
    const same = namesake?.created_at === row.created_at ? namesake : undefined;
    const there = [same, items.known(owner, client_key)].find(isWhole);
    if (there) {
      const change = { ...(there.deleted_at ? direct(row) : row), deleted_at: null };
      return items.change(owner, there.id, change, clock)!.row.id;
    }
    const fresh = { ...direct(row), client_key };
    if (table === 'foods' || table === 'meals')
      return addToCatalogue(context, table, owner, fresh, clock).id;
    return items.create(owner, fresh, clock).id;
  }

  /** From the ids in the export, a phone's own or a server's, to those that its records have now. */
  const ids = new Map<string, number>();
  function restoreCatalogue(table: 'foods' | 'meals', exported: Row[]): void {
    for (const row of exported) {
      const id = restoreRecord(table, wired(row));
      // Each record is noted under two keys. A food with id 3 and `server_id` 40 that is now 12
      // here puts 12 under both "foods 3" and "foods on server 40". Without a `server_id`, its id
      // serves for both.
      ids.set(`${table} ${row.id}`, id).set(`${table} on server ${row.server_id ?? row.id}`, id);
    }
  }
  function linked(item: Row): Row {
    const table = item.is_recipe ? 'meals' : 'foods';
    // An item whose record wasn't in the export gets null, so that its old number can't point at
    // an unrelated record here.
    const id =
      ids.get(`${table} on server ${item.food_server_id}`) ??
      ids.get(`${table} ${item.id}`) ??
      null;
    return {
      ...item,
      ...('id' in item && { id }),
      ...('food_server_id' in item && { food_server_id: id }),
      ...('_splitItems' in item && { _splitItems: entriesOf(item._splitItems).map(linked) }),
    };
  }
  const dish = (row: Row) => ({ ...row, items: entriesOf(row.items).map(linked) });

  function restoreDay(day: Row): void {
    const { date: key } = all(day, { date });
    const entries = (kept: unknown) =>
      entriesOf(kept).map((entry, place) => {
        // The place is part of the hash, so two equal entries on one day stay two.
        let uuid = String(entry.uuid || uuidFrom(JSON.stringify([key, place, entry])));
        // An entry whose uuid was deleted comes back under a new one. Hashing the old uuid gives
        // the same successor each time, so another restore arrives at the same entry.
        while (days.isDeleted(owner, key, uuid)) uuid = uuidFrom(uuid);
        return { ...entry, uuid };
      });
    // What the day already has wins: with a weight of 80 here and 82 in the export, 80 stays.
    // Notes are taken only where there are none.
    const there = days.get(owner, key);
    const stats = Object.entries((parsed(day.body_stats ?? day.bodyStats) ?? {}) as Row);
    days.save(
      owner,
      key,
      {
        items: entries(day.items).map(linked),
        water: entries(day.water),
        body_stats: Object.fromEntries(
          stats.filter(([stat]) => !(stat in (there?.body_stats ?? {}))),
        ),
        ...(!there?.notes && { notes: day.notes }),
      },
      clock,
    );
    restoreMarks(key, day);
  }

  function restoreMarks(key: DateKey, day: Row): void {
    const mark = (slot: number | undefined, at: unknown) =>
      days.mark(owner, key, { slot, completed: true, at: at as string }, clock);
    if (day.completed_at) mark(undefined, day.completed_at);
    // Slots run from 0 to 31; others, and what isn't a number, are dropped. The list has no times
    // of its own, so the day's `updated_at` stands in.
    for (const slot of listOf(day.completed_meals).map(Number))
      if (slot >= 0 && slot < 32) mark(slot, day.updated_at);
  }

  // Foods come before the meals made of them, and the diary after both: `linked` gives null for an
  // id that isn't noted yet.
  restoreCatalogue('foods', exported.foodList ?? []);
  restoreCatalogue('meals', (exported.meals ?? []).map(dish));
  const recipes = (exported.recipes ?? []).map((row) => ({ ...dish(row), is_recipe: 1 }));
  restoreCatalogue('meals', recipes);
  for (const day of exported.diary ?? []) restoreDay(day);
  for (const entry of exported.activity ?? []) restoreRecord('activity', entry);
  // A fast that is still running is added only if no listed one is. The list is read anew for
  // each, so two running fasts in an export don't both get in.
  for (const fast of exported.fasts ?? [])
    if (fast.end_at || records.fasts.list(owner).every(({ end_at }) => end_at))
      restoreRecord('fasts', fast);
  for (const reading of exported.wellness ?? []) wellness.put(owner, reading, clock.now);
  for (const workout of exported.workouts ?? []) wellness.putWorkout(owner, workout, clock.now);
  // Counts what the export held, not what was new; a missing list counts as 0.
  return Object.fromEntries(
    Object.entries(exported).map(([name, list]) => [name, list?.length ?? 0]),
  );
}
