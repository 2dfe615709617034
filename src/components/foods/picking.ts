import { get } from 'svelte/store';
import { ZvApi } from '@/data/api';
import { addDiaryItem, currentDate } from '@/day';
import { positiveOr } from '@/domain/arithmetic';
import type { Loggable } from '@/domain/entry';
import type { ServerId } from '@/domain/ids';
import { missingItemNames } from '@/domain/missing-items';
import type { DiaryItem } from '@/domain/records';
import { translate } from '@/i18n';
import { nowIso } from '@/platform/clock';
import type { AmountDraft } from './draft.svelte';
import type { Finder, Slot } from './finder.svelte';
import { isOwn, TABS, type Found, type Kept } from './tabs';

/*
 * The ways into the diary. Each answers what the person is to be told, or throws while there is
 * something left to try again; what was logged by then is told to `onlogged` and not logged twice.
 */

export interface Notice {
  text: string;
  type: 'success' | 'error' | 'info';
  duration: number;
}
type Logged = (food: Found) => void;

const success = (text: string): Notice => ({ text, type: 'success', duration: 2500 });
const copied = () => success('Saved to your catalog');
const added = () => success(translate('foods.toast.added_to_diary'));
const addedSeveral = (count: number, one: string) =>
  success(`Added ${count} ${one}${count > 1 ? 's' : ''} to diary`);

/** Records that were made on the way: a second try takes the same. */
const made = new WeakMap<Found, Kept>();

/** What is from elsewhere, or from somebody else, becomes a record of the person's own. */
async function make({ tab, isMixed }: Finder, found: Found, as = found): Promise<Kept | undefined> {
  let record = made.get(found);
  if (record) return record;
  if (found.id === undefined) record = await ZvApi.createFood({ ...as, created_at: nowIso() });
  else if (found._shared_by && !isMixed) record = await tab.copy(found.id as ServerId);
  if (record) made.set(found, record);
  return record;
}

/** With the amount that was chosen, whatever amount the catalogue has. */
async function log(finder: Finder, { food, entry }: AmountDraft, { meal, date }: Slot) {
  const record = await make(finder, food, entry);
  const { id, server_id, imgUrl } = record ?? food;
  await addDiaryItem({ ...entry, id, server_id, imgUrl: imgUrl || food.imgUrl }, meal, date);
  return record && food._shared_by ? [copied()] : [];
}

export const logFood = async (
  finder: Finder,
  draft: AmountDraft,
  slot: Slot,
): Promise<Notice[]> => [...(await log(finder, draft, slot)), added()];

export async function logFoods(
  finder: Finder,
  drafts: readonly AmountDraft[],
  slot: Slot,
  onlogged: Logged,
): Promise<Notice[]> {
  let notices: Notice[] = [];
  for (const draft of drafts) {
    notices = await log(finder, draft, slot);
    onlogged(draft.food);
  }
  return [...notices, addedSeveral(drafts.length, 'item')];
}

/** Each for itself: one that fails keeps no other out. Answers the names of those that did. */
async function logEach(entries: readonly Loggable[], { meal, date }: Slot): Promise<string[]> {
  const failed: string[] = [];
  for (const entry of entries)
    try {
      await addDiaryItem({ ...entry, quantity: positiveOr(1, entry.quantity) }, meal, date);
    } catch (error) {
      console.warn('[foods] ingredient failed to log:', entry.name, (error as Error).message);
      failed.push(entry.name ?? '');
    }
  if (failed.length === entries.length) throw new Error(translate('foods.toast.meal_none_added'));
  return failed;
}
function partlyAdded(failed: readonly string[]): Notice {
  const names = failed.filter(Boolean).join(', ');
  const text = translate('foods.toast.meal_partly_added', { names });
  return { text, type: 'error', duration: 4000 };
}

/** A saved meal becomes one entry per ingredient. */
const entriesOf = (meal: Found): readonly Loggable[] => (meal.items?.length ? meal.items : [meal]);

export async function logMeal(finder: Finder, found: Found, slot: Slot): Promise<Notice[]> {
  const { library } = finder;
  const copy = await make(finder, found);
  const meal: Found = copy ?? found;
  if (isOwn(meal)) ZvApi.markMealUsed(meal.id!, slot.date ?? get(currentDate)).catch(() => {});
  const failed = await logEach(entriesOf(meal), slot);
  if (failed.length) return [partlyAdded(failed)];
  // Somebody else's meal is made of somebody else's foods.
  const isKnown = !library.hasFailed && !found._shared_by;
  const known = isKnown ? TABS.map((tab) => library.own(tab).items) : [];
  const names = missingItemNames(meal.items, known).join(', ');
  if (!names) return copy ? [copied(), added()] : [added()];
  const text = translate('foods.toast.meal_stale_ingredients', { names });
  return [{ text, type: 'info', duration: 6000 }];
}

export async function logMeals(
  meals: readonly Found[],
  slot: Slot,
  onlogged: Logged,
): Promise<Notice[]> {
  const failed: string[] = [];
  for (const meal of meals) {
    failed.push(...(await logEach(entriesOf(meal), slot)));
    onlogged(meal);
  }
  return [failed.length ? partlyAdded(failed) : addedSeveral(meals.length, 'meal')];
}

/** What was eaten at a meal of another day. */
export async function logAgain(
  name: string,
  entries: readonly DiaryItem[],
  slot: Slot,
): Promise<Notice[]> {
  const failed = await logEach(entries, slot);
  return [failed.length ? partlyAdded(failed) : success(`Added ${name}`)];
}
