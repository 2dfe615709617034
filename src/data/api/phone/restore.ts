import {
  dbAddToDays,
  dbGetActiveFast,
  dbMissingOfDays,
  dbRestoreReadings,
  dbRestoreRows,
  dbRestoreWorkouts,
  dbWantedRows,
  type Exported,
  type RowIds,
} from '@/db';
import type { Item } from '@/domain/food-ref';
import { type ExportedDay, ExportedIds, isFastRestored, storableRecords } from '@/domain/restore';
import { fromJson, type WireWellness, type WireWorkout } from '@/domain/wire';
import { keepsServerNumbers, linkerFor, type Origin } from './server-numbers';

/** The lists of records in an export. */
export type ExportedLists = Record<
  'foods' | 'meals' | 'recipes' | 'diary' | 'activity' | 'fasts' | 'wellness' | 'workouts',
  Exported[]
>;

/** Loads the pictures of records from an export that contains them. */
export interface Pictures {
  /** Whether the export contains pictures of a record. */
  isIn(row: Exported): boolean;
  bring<Row extends object>(row: Row): Promise<Row>;
  bringAll<Row extends object>(rows: Row[]): Promise<Row[]>;
}

/** Splits days into parts. A part contains each date only once. */
function* inParts(rows: Exported[], most: number): Generator<Exported[]> {
  let part: Exported[] = [];
  let dates = new Set<unknown>();
  for (const row of rows) {
    if (part.length === most || dates.has(row.date)) {
      yield part;
      part = [];
      dates = new Set();
    }
    part.push(row);
    dates.add(row.date);
  }
  if (part.length) yield part;
}

const WATCH = 'health_connect';

/** Leaves out records that the database can't store. */
const fittingLists = (lists: ExportedLists): ExportedLists => ({
  foods: storableRecords('foods', lists.foods),
  meals: storableRecords('meals', lists.meals),
  recipes: storableRecords('recipes', lists.recipes),
  diary: storableRecords('diary', lists.diary),
  activity: storableRecords('activity', lists.activity),
  fasts: storableRecords('fasts', lists.fasts),
  wellness: storableRecords('wellness', lists.wellness).map((one) => ({
    ...one,
    source: one.source || WATCH,
  })),
  workouts: storableRecords('workouts', lists.workouts),
});

/**
 * Adds the records of an export to those on this phone. Each list is added completely or not at
 * all. Returns how many of them are here now.
 */
export async function restoreLists(
  exported: ExportedLists,
  origin: Origin,
  { isIn, bring, bringAll }: Pictures,
  onprogress: (part: number) => void = () => {},
): Promise<Record<keyof ExportedLists, number>> {
  const keepsNumbers = await keepsServerNumbers(origin);
  const link = await linkerFor(origin, keepsNumbers);
  const links = new ExportedIds<RowIds>();
  const relink = <Kind extends Item>(items: Kind[]) =>
    items.map((item) => links.relink(item, link));
  const numbered = (row: Exported) =>
    keepsNumbers || !row.server_id ? row : { ...row, server_id: null };

  async function restoreCatalogue(table: 'foods' | 'meals', exported: Exported[]) {
    if (!exported.length) return;
    const rows = exported.map(numbered);
    const pictured = rows.filter(isIn);
    // Pictures are loaded only for records that aren't here yet.
    const wanted = new Set(pictured.length ? await dbWantedRows(table, pictured) : []);
    const brought = new Map<Exported, Exported>();
    for (const row of pictured)
      brought.set(row, wanted.has(row) ? await bring(row) : { ...row, imgUrl: '' });
    const here = await dbRestoreRows(
      table,
      rows.map((row) => brought.get(row) ?? row),
    );
    for (const [place, row] of exported.entries()) links.add(table, row, here[place]!);
  }
  const dishes = (rows: Exported[], is_recipe: 0 | 1) =>
    rows.map((row) => {
      const items = fromJson<Item[]>(row.items, []).filter(Boolean);
      return { ...row, items: relink(items), is_recipe };
    });

  const lists = fittingLists(exported);
  onprogress(0);
  await restoreCatalogue('foods', lists.foods);
  await restoreCatalogue('meals', dishes(lists.meals, 0));
  await restoreCatalogue('meals', dishes(lists.recipes, 1));

  let done = 0;
  for (const days of inParts(lists.diary, 100)) {
    onprogress(0.4 + (done / lists.diary.length) * 0.5);
    const missing = await dbMissingOfDays(days as unknown as ExportedDay[]);
    for (const day of missing) day.items = relink(await bringAll(day.items));
    await dbAddToDays(missing);
    done += days.length;
  }
  onprogress(0.9);
  await dbRestoreRows('activity_log', lists.activity.map(numbered));
  let isFasting = !!(await dbGetActiveFast());
  const fasts = lists.fasts.filter((fast) => {
    const comes = isFastRestored(fast, isFasting);
    isFasting ||= comes && !fast.end_at;
    return comes;
  });
  await dbRestoreRows('fasts', fasts.map(numbered));
  for (let at = 0; at < lists.wellness.length; at += 5000)
    await dbRestoreReadings(lists.wellness.slice(at, at + 5000) as unknown as WireWellness[]);
  // Only a few at a time, because a workout may have a long route.
  for (let at = 0; at < lists.workouts.length; at += 20)
    await dbRestoreWorkouts(lists.workouts.slice(at, at + 20) as unknown as WireWorkout[]);
  const counts = Object.entries({ ...lists, fasts }).map(([name, list]) => [name, list.length]);
  return Object.fromEntries(counts);
}
