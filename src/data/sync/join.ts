import { _applySetting, joinedSetting, SECRETS, settings } from '@/app/settings';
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
import { defaultOf, isSame } from './settings';
import { CURSOR } from './take';
import type { Task } from './task';

/** Stands in the phone's copy from the moment when it became an account's, until the two are one. */
const KEY = 'joins_account';
/** What is left once the phone has sent what it had. */
const MEALS = 'meals';

/**
 * A phone with years of its own comes to an account that may have some, too. Foods, meals and days add up
 * by themselves; of a setting and of a running fast there can be only one, so the two are made one
 * before anything goes up.
 */
export async function joinAccount(task: Task): Promise<void> {
  const left = await getMeta(KEY);
  if (left === MEALS) return nameMeals();
  if (!left) return;
  await joinSettings(task);
  await joinFasts(task);
  if (task.current()) await setMeta(KEY, MEALS);
}

/** People who never named their meals may have eaten in more of them than the phone had. */
async function nameMeals(): Promise<void> {
  if (!(await getMeta(CURSOR))) return;
  const { mealNames } = settings;
  if ((await dbLastMeal()) >= mealNames.get().length)
    mealNames.update((names) => joinedSetting('mealNames', names, USUAL_MEALS) as string[]);
  await setMeta(KEY, '');
}

async function joinSettings(task: Task): Promise<void> {
  const theirs = await ask<Record<string, unknown>>(task, 'GET', '/api/settings');
  const joined: Record<string, unknown> = {};
  for (const { key, value } of await dbGetPendingSettings()) {
    if (SECRETS.has(key) || !Object.hasOwn(theirs, key)) continue;
    const [mine, other] = [jsonValue(value), theirs[key]];
    // What is as on the first day nobody has chosen.
    const both = isSame(mine, defaultOf(key)) ? other : joinedSetting(key, mine, other);
    if (!isSame(both, mine)) joined[key] = both;
  }
  if (!task.current()) return;
  await dbUpsertSettings(joined);
  for (const [key, value] of Object.entries(joined)) _applySetting(key, value);
}

/** The one that began earlier goes on: it holds all of the other. */
async function joinFasts(task: Task): Promise<void> {
  const mine = await dbGetActiveFast();
  const theirs = mine && (await ask<Fast | null>(task, 'GET', '/api/fasts/active'));
  if (!theirs || !task.current()) return;
  if (Date.parse(theirs.start_at) <= Date.parse(mine.start_at))
    await dbDeleteFast(localId(mine.id));
  else await ask(task, 'DELETE', `/api/fasts/${theirs.id}`);
}
