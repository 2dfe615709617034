import { pickDiaryItemFields } from './entry';
import { bothNotes } from './merge-day';
import { dateEdit, editTimes, laterThan, type DatedEntry } from './merge-entry';
import {
  dayListNames,
  eachList,
  makeLists,
  type BodyStats,
  type DateKey,
  type DayListName,
  type DiaryDay,
  type DiaryItem,
  type DiaryWritePayload,
  type ListEntry,
  type SplitItem,
  type WaterLog,
} from './records';
import { SaidError } from './text-key';
import { changedStats, noteOrNull } from './wire';

/*
 * The edits of a day. Each takes a day and returns the changed one, and finds entries by their
 * uuid. An edit that changes nothing returns the same day, so that nothing is saved.
 */

const gone = () =>
  new SaidError('This entry is no longer in your diary.', { key: 'diary.errors.entry_gone' });

/** The new values for an entry, or a function that computes them from the entry. */
export type ItemChange = Partial<DiaryItem> | ((item: DiaryItem) => Partial<DiaryItem>);

/**
 * An ingredient of a split entry. The name shows if another ingredient has moved to its place
 * meanwhile.
 */
export interface IngredientRef {
  uuid: string;
  place: number;
  name: string;
}

/**
 * Adds a uuid to entries without one, which early versions have written. It is made from the
 * entry's place, so it is the same each time the day is read, until the day is saved with it.
 */
function withUuids<Entry extends { uuid: string }>(entries: readonly Entry[] = []): Entry[] {
  const taken = new Set<string>();
  return entries.map((entry, place) => {
    const isOwn = entry.uuid && !taken.has(entry.uuid);
    const uuid = isOwn ? entry.uuid : `${entry.uuid || 'entry'}-${place}`;
    taken.add(uuid);
    return isOwn ? entry : { ...entry, uuid };
  });
}

/** Returns a day with all its lists and fields, because backends may leave out empty ones. */
export const wholeDay = (date: DateKey, day: Partial<DiaryDay> | null): DiaryDay => ({
  ...day,
  date,
  ...makeLists((list) => withUuids<ListEntry>(day?.[list])),
  body_stats: day?.body_stats ?? {},
  notes: day?.notes ?? '',
});

const slotOf = (item: DiaryItem) => Number(item.meal ?? 0);
export const mealItems = (day: DiaryDay, slot: number) =>
  day.items.filter((item) => slotOf(item) === slot);

/** Returns the entries that the day doesn't have yet. Another tab may have added some of them already. */
const missing = <Entry extends { uuid: string }>(there: Entry[], entries: readonly Entry[]) =>
  entries.filter(({ uuid }) => !there.some((entry) => entry.uuid === uuid));

export function addItems(day: DiaryDay, entries: readonly DiaryItem[]): DiaryDay {
  const items = missing(day.items, entries);
  return items.length ? { ...day, items: [...day.items, ...items] } : day;
}

export function changeItem(day: DiaryDay, uuid: string, change: ItemChange): DiaryDay {
  if (!day.items.some((item) => item.uuid === uuid)) throw gone();
  const changed = (item: DiaryItem) => ({
    ...item,
    ...(typeof change === 'function' ? change(item) : change),
  });
  return { ...day, items: day.items.map((item) => (item.uuid === uuid ? changed(item) : item)) };
}

function keepItems(day: DiaryDay, keep: (item: DiaryItem) => boolean): DiaryDay {
  const items = day.items.filter(keep);
  return items.length === day.items.length ? day : { ...day, items };
}

export const removeItem = (day: DiaryDay, uuid: string) =>
  keepItems(day, (item) => item.uuid !== uuid);

export const removeItems = (day: DiaryDay, uuids: ReadonlySet<string>) =>
  keepItems(day, ({ uuid }) => !uuids.has(uuid));

/**
 * Replaces an entry by new ones, in the same place and with its time. If the entry is gone by now,
 * the new ones are added all the same.
 */
export function replaceItem(day: DiaryDay, uuid: string, by: readonly DiaryItem[]): DiaryDay {
  const place = day.items.findIndex((item) => item.uuid === uuid);
  if (place < 0) return addItems(day, by);
  const { addedAt } = day.items[place]!;
  const items = by.map((item) => (addedAt ? { ...item, addedAt } : item));
  return { ...day, items: day.items.toSpliced(place, 1, ...items) };
}

export const clearMeal = (day: DiaryDay, slot: number) =>
  keepItems(day, (item) => slotOf(item) !== slot);

export function moveMeal(day: DiaryDay, from: number, to: number): DiaryDay {
  if (!mealItems(day, from).length) return day;
  const move = (item: DiaryItem) => (slotOf(item) === from ? { ...item, meal: to } : item);
  return { ...day, items: day.items.map(move) };
}

/** Replaces an ingredient by its changed version, or removes it. */
function replaceIngredient(
  day: DiaryDay,
  { uuid, place, name }: IngredientRef,
  by: (ingredient: SplitItem) => SplitItem[],
): DiaryDay {
  const change = ({ _splitItems: all = [] }: DiaryItem) => {
    const found = all[place]?.name === name ? place : all.findIndex((one) => one.name === name);
    if (found < 0) throw gone();
    return { _splitItems: all.flatMap((one, here) => (here === found ? by(one) : one)) };
  };
  return changeItem(day, uuid, change);
}

export const changeIngredient = (
  day: DiaryDay,
  ref: IngredientRef,
  changes: Partial<SplitItem>,
): DiaryDay => replaceIngredient(day, ref, (one) => [{ ...one, ...changes }]);

/** Removes an ingredient. If it was the last one, the whole entry is removed. */
export function removeIngredient(day: DiaryDay, ref: IngredientRef): DiaryDay {
  const changed = replaceIngredient(day, ref, () => []);
  return keepItems(changed, (item) => item.uuid !== ref.uuid || !!item._splitItems?.length);
}

export function addWater(day: DiaryDay, log: WaterLog): DiaryDay {
  const water = missing(day.water, [log]);
  return water.length ? { ...day, water: [...day.water, ...water] } : day;
}

export function changeWater(day: DiaryDay, uuid: string, changes: Partial<WaterLog>): DiaryDay {
  if (!day.water.some((log) => log.uuid === uuid)) throw gone();
  const changed = (log: WaterLog) => ({ ...log, ...changes });
  return { ...day, water: day.water.map((log) => (log.uuid === uuid ? changed(log) : log)) };
}

export function removeWater(day: DiaryDay, uuid: string): DiaryDay {
  const water = day.water.filter((log) => log.uuid !== uuid);
  return water.length === day.water.length ? day : { ...day, water };
}

export function setNote(day: DiaryDay, text: string): DiaryDay {
  const notes = text.trimEnd();
  return notes === (day.notes ?? '') ? day : { ...day, notes };
}

/**
 * Adds words to the day's note, whose writer hasn't seen it. If `earlier` words of theirs are there
 * already, the new ones take their place.
 */
export function addNote(day: DiaryDay, text: string, earlier: string): DiaryDay {
  const [notes, own] = [day.notes ?? '', earlier.trimEnd()];
  const others = own ? `\n${notes}\n`.replace(`\n${own}\n`, '\n').slice(1, -1) : notes;
  return setNote(day, bothNotes(others, text.trimEnd()) ?? '');
}

export function setBodyStats(day: DiaryDay, values: BodyStats): DiaryDay {
  const isNew = Object.entries(values).some(([name, value]) => value !== day.body_stats[name]);
  return isNew ? { ...day, body_stats: { ...day.body_stats, ...values } } : day;
}

/** Marks a meal as completed or not. The completed meals are in ascending order. */
export function markMeal(day: DiaryDay, slot: number, completed: boolean): DiaryDay {
  const otherSlots = (day.completed_meals ?? []).filter((one) => one !== slot);
  const slots = completed ? [...otherSlots, slot] : otherSlots;
  return { ...day, completed_meals: slots.sort((one, other) => one - other) };
}

function goneFrom(before: { uuid: string }[], after: { uuid: string }[]): string[] {
  const left = new Set(after.map(({ uuid }) => uuid));
  return before.flatMap(({ uuid }) => (uuid && !left.has(uuid) ? uuid : []));
}

/**
 * Returns the time of a change whose device may have set its clock back since the last one: then it is dated
 * right after the latest change of the day.
 */
export const afterAll = (day: DiaryDay, at: string): string =>
  [
    ...dayListNames.flatMap((list) => day[list].map(({ updatedAt }: ListEntry) => updatedAt)),
    ...Object.values(day.body_stats_at ?? {}),
    day.notes_updated_at ?? undefined,
  ].reduce<string>((time, edit) => laterThan(edit, time), at);

/** Thrown if the day was changed elsewhere after it was read, because saving would undo that change. */
export class DayChanged extends Error {}

/**
 * Returns what to save of a changed day. Entries that it lacks were deleted. Everything that differs from
 * the day before was changed at this time; all else keeps its own.
 */
export function writePayload(
  before: DiaryDay,
  after: DiaryDay,
  at: string,
  portable: (imgUrl: string) => string,
): DiaryWritePayload {
  const cut = (item: DiaryItem): DiaryItem => {
    const entry = pickDiaryItemFields(item);
    return entry.imgUrl ? { ...entry, imgUrl: portable(entry.imgUrl) } : entry;
  };
  const stored = (list: DayListName, entry: ListEntry): ListEntry =>
    list === 'items' ? cut(entry as DiaryItem) : entry;
  const dated = eachList((list) => {
    const known = new Map<string, ListEntry>(before[list].map((entry) => [entry.uuid, entry]));
    return after[list].map((entry: ListEntry): DatedEntry => {
      const was = known.get(entry.uuid);
      const edited = before.edited_at?.[entry.uuid];
      if (!was || was === entry) return { entry: stored(list, entry), edited };
      return dateEdit({ entry: stored(list, was), edited }, stored(list, entry), at);
    });
  });
  const measured = Object.keys(changedStats(before.body_stats, after.body_stats));
  const isNoted = noteOrNull(after.notes) !== noteOrNull(before.notes);
  return {
    ...makeLists((list) => dated[list].map(({ entry }) => entry)),
    edited_at: editTimes(Object.values(dated).flat()),
    body_stats: after.body_stats,
    body_stats_at: Object.fromEntries(measured.map((name) => [name, at])),
    notes: after.notes ?? '',
    notes_updated_at: isNoted ? at : undefined,
    deleted_uuids: eachList((list) => goneFrom(before[list], after[list])),
    made_from: before,
  };
}
