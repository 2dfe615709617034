import { restorableSettings } from '@/app/settings';
import { bulkSet } from '@/data/account';
import {
  dbAddToDays,
  dbGetActiveFast,
  dbMissingOfDays,
  dbRestoreReadings,
  dbRestoreRows,
  dbRestoreWorkouts,
  dbWantedRows,
  type Exported,
  type Here,
} from '@/db';
import { isDateKey } from '@/domain/dates';
import type { Item } from '@/domain/food-ref';
import { comesBack, Links, type ExportedDay } from '@/domain/restore';
import { fromJson, type WireWellness, type WireWorkout } from '@/domain/wire';
import type { BroughtPictures } from './brought-pictures';
import type { Content } from './content';
import { LISTS, type Counts, type Manifest, type OnProgress } from './format';
import { keepsServerNumbers, linkerFor } from './server-numbers';

/** Some rows at a time; a date at most once in each part. */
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

/** Adds what a backup holds to what is on this phone. Answers how much of it is here now. */
export async function restoreHere(
  content: Content,
  manifest: Partial<Manifest>,
  pictures: BroughtPictures,
  onProgress: OnProgress,
): Promise<Counts> {
  const keepsNumbers = await keepsServerNumbers(manifest);
  const link = await linkerFor(manifest, keepsNumbers);
  const links = new Links<Here>();
  const relink = <Kind extends Item>(items: Kind[]) =>
    items.map((item) => links.relink(item, link));
  const numbered = (row: Exported) => (keepsNumbers ? row : { ...row, server_id: null });

  async function restoreCatalogue(table: 'foods' | 'meals', exported: Exported[]) {
    const rows = exported.map(numbered);
    const wanted = new Set(await dbWantedRows(table, rows));
    const brought: Exported[] = [];
    // Pictures of what is here already stay in the backup.
    for (const row of rows)
      brought.push(wanted.has(row) ? await pictures.bring(row) : { ...row, imgUrl: '' });
    const here = await dbRestoreRows(table, brought);
    for (const [place, row] of exported.entries()) links.add(table, row, here[place]!);
  }
  const dishes = (rows: Exported[], is_recipe: 0 | 1) =>
    rows.map((row) => {
      const items = fromJson<Item[]>(row.items, []).filter(Boolean);
      return { ...row, items: relink(items), is_recipe };
    });

  const { settings, ...lists } = fitting(content);
  onProgress(20, 'Extracting images…');
  await restoreCatalogue('foods', lists.foods);
  await restoreCatalogue('meals', dishes(lists.meals, 0));
  await restoreCatalogue('meals', dishes(lists.recipes, 1));

  let done = 0;
  for (const days of inParts(lists.diary, 100)) {
    onProgress(50 + (done / lists.diary.length) * 40, 'Importing data…');
    const missing = await dbMissingOfDays(days as unknown as ExportedDay[]);
    for (const day of missing) day.items = relink(await pictures.bringAll(day.items));
    await dbAddToDays(missing);
    done += days.length;
  }
  onProgress(90, 'Importing data…');
  await dbRestoreRows('activity_log', lists.activity.map(numbered));
  let isFasting = !!(await dbGetActiveFast());
  const fasts = lists.fasts.filter((fast) => {
    const comes = comesBack(fast, isFasting);
    isFasting ||= comes && !fast.end_at;
    return comes;
  });
  await dbRestoreRows('fasts', fasts.map(numbered));
  for (let at = 0; at < lists.wellness.length; at += 5000)
    await dbRestoreReadings(lists.wellness.slice(at, at + 5000) as unknown as WireWellness[]);
  // A route may be long.
  for (let at = 0; at < lists.workouts.length; at += 20)
    await dbRestoreWorkouts(lists.workouts.slice(at, at + 20) as unknown as WireWorkout[]);
  const { localUserAvatar: avatar } = settings;
  if (avatar) settings.localUserAvatar = await pictures.address(String(avatar));
  await bulkSet(settings);
  const counts = LISTS.map((name) => [name, (name === 'fasts' ? fasts : lists[name]).length]);
  return { ...Object.fromEntries(counts), settings: Object.keys(settings).length };
}

/** Without what no database could keep. */
function fitting({ settings, ...lists }: Content): Content {
  const named = ({ name }: Exported) => !!name;
  const dated = ({ date }: Exported) => isDateKey(date);
  return {
    foods: lists.foods.filter(named),
    meals: lists.meals.filter(named),
    recipes: lists.recipes.filter(named),
    diary: lists.diary.filter(dated),
    activity: lists.activity.filter(dated),
    fasts: lists.fasts.filter(({ start_at }) => !!start_at),
    wellness: lists.wellness
      .filter((reading) => dated(reading) && reading.metric_type)
      .map((reading) => ({ ...reading, source: reading.source || 'health_connect' })),
    workouts: lists.workouts.filter((one) => dated(one) && one.source && one.source_id),
    settings: restorableSettings(settings),
  };
}
