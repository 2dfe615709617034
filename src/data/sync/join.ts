import { _applySetting, joinedList, joinedSetting, SECRETS, settings } from '@/app/settings';
import {
  dbDeleteFast,
  dbGetActiveFast,
  dbGetPendingSettings,
  dbLastMeal,
  dbUpsertSettings,
  getMeta,
  setMeta,
} from '@/db';
import { localId } from '@/domain/ids';
import type { Fast } from '@/domain/records';
import { USUAL_MEALS } from '@/domain/usual-meals';
import { jsonValue } from '@/domain/wire';
import { ask } from './ask';
import { defaultOf, isSameValue } from './settings';
import { PULLED_UP_TO } from './take';
import type { Task } from './task';

/** Set in the phone's database when it gets an account, until both have been joined. */
const KEY = 'joins_account';
/** The step that is left after the phone has sent its data. */
const MEALS = 'meals';

/**
 * Joins a phone that has data of its own with an account that may have some, too. Foods, meals and
 * days simply add up. But there can be only one value of a setting and one running fast, so these
 * are joined before anything is sent.
 */
export async function joinAccount(task: Task): Promise<void> {
  const left = await getMeta(KEY);
  if (left === MEALS) return nameMeals();
  if (!left) return;
  await joinSettings(task);
  await joinFasts(task);
  if (task.current()) await setMeta(KEY, MEALS);
}

/** Adds the usual meals if the account has entries in more meals than the phone has names for. */
async function nameMeals(): Promise<void> {
  if (!(await getMeta(PULLED_UP_TO))) return;
  const { mealNames } = settings;
  if ((await dbLastMeal()) >= mealNames.get().length)
    mealNames.update((names) => joinedList('mealNames', names, USUAL_MEALS) as string[]);
  await setMeta(KEY, '');
}

async function joinSettings(task: Task): Promise<void> {
  const theirs = await ask<Record<string, unknown>>(task, 'GET', '/api/settings');
  const joined: Record<string, unknown> = {};
  for (const { key, value } of await dbGetPendingSettings()) {
    if (SECRETS.has(key) || (theirs[key] ?? null) === null) continue;
    const [mine, other] = [jsonValue(value), theirs[key]];
    // If the phone has the default, nobody has chosen it there.
    const both = isSameValue(mine, defaultOf(key)) ? other : joinedSetting(key, other);
    if (!isSameValue(both, mine)) joined[key] = both;
  }
  if (!task.current()) return;
  await dbUpsertSettings(joined);
  for (const [key, value] of Object.entries(joined)) _applySetting(key, value);
}

/** Keeps the fast that began earlier, because it includes the other. */
async function joinFasts(task: Task): Promise<void> {
  const mine = await dbGetActiveFast();
  const theirs = mine && (await ask<Fast | null>(task, 'GET', '/api/fasts/active'));
  if (!theirs || !task.current()) return;
  if (Date.parse(theirs.start_at) <= Date.parse(mine.start_at))
    await dbDeleteFast(localId(mine.id));
  else await ask(task, 'DELETE', `/api/fasts/${theirs.id}`);
}
