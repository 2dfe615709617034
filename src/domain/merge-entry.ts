import type { EditTimes, ListEntry } from './records';

/** An entry with the times of its fields. Without times it was edited as a whole, or never. */
export interface DatedEntry {
  entry: ListEntry;
  edited?: EditTimes;
}

/**
 * Fields that are only right together: of two versions one gives them all. If two versions are equally
 * new, the first field decides. The link to the food comes first, because a phone adds it later.
 */
const TOGETHER = [
  ['food_server_id', 'id', 'food_device', 'is_recipe', 'type', 'name', 'brand'],
  ['nutrition', 'portion', 'unit', 'quantity', '_splitItems'],
];
const groups = new Map(TOGETHER.flatMap((fields) => fields.map((field) => [field, fields])));

/** Returns the fields that are edited together with this one. Its time has the name of the first. */
const togetherWith = (field: string) => groups.get(field) ?? [field];

export const moment = (time?: string | null) => (time && Date.parse(time)) || 0;

/**
 * Returns a time right after the given one. For an entry that was never edited it is the earliest
 * of all.
 */
export const justAfter = (time?: string): string => {
  const next = new Date(moment(time) + 1).toISOString();
  return time?.endsWith('Z') ? next : next.replace('Z', '+00:00');
};

/** Returns a time, or the one right after an earlier edit that seems to be later. */
export const laterThan = (edit: string | undefined, at: string) =>
  moment(at) > moment(edit) ? at : justAfter(edit);

const later = (one = '', other = '') => (moment(one) < moment(other) ? other : one);

const text = (value: unknown) => JSON.stringify(value ?? null);
/** "!" comes before all that JSON has in its place, so an ingredient's link counts more than none. */
const rank = (value: unknown) => text(value).replaceAll('":null', '":!');
/** Decides between two versions with the same time, in the same way on all devices. */
export const greater = (a: unknown, b: unknown) => (rank(a) > rank(b) ? 1 : -1);

type Fields = Record<string, unknown>;
const isSame = (a: unknown, b: unknown) => a === b || text(a) === text(b);

/** Returns the groups of fields in which two versions of an entry differ. */
function differences(a: ListEntry, b: ListEntry): string[][] {
  const [one, other] = [a as never as Fields, b as never as Fields];
  const fields = new Set([...Object.keys(one), ...Object.keys(other)]);
  const different = [...fields].filter(
    (field) => field !== 'updatedAt' && !isSame(one[field], other[field]),
  );
  return [...new Set(different.map(togetherWith))];
}

/** Returns the times of the entries that have some, by uuid. */
export const editTimes = (entries: DatedEntry[]): Record<string, EditTimes> =>
  Object.fromEntries(
    entries.flatMap(({ entry, edited }) => (edited ? [[entry.uuid, edited]] : [])),
  );

const timesOf = ({ entry, edited }: DatedEntry): EditTimes =>
  edited ?? (entry.updatedAt ? { others: entry.updatedAt } : {});

/**
 * Dates an edit of an entry: each field that it changes gets this time, all others keep theirs. Returns
 * the entry itself if nothing has changed.
 */
export function dateEdit(before: DatedEntry, entry: ListEntry, at: string): DatedEntry {
  const changed = differences(before.entry, entry);
  if (!changed.length) return before;
  const edited = Object.fromEntries(changed.map(([name]) => [name!, at]));
  return {
    entry: { ...entry, updatedAt: laterThan(before.entry.updatedAt, at) },
    edited: { ...timesOf(before), ...edited },
  };
}

/** Compares the values of the same fields. The first difference decides, and a value counts more than none. */
function compare(a: unknown[], b: unknown[]): number {
  const place = a.findIndex((value, at) => !isSame(value, b[at]));
  const [one = null, other = null] = [a[place], b[place]];
  return one === null ? -1 : other === null ? 1 : greater(one, other);
}

/** Leaves out what the entry itself says: that all of it was edited when it was last edited. */
function withTimes(entry: ListEntry, edited: EditTimes): DatedEntry {
  const isWhole = Object.keys(edited).every((name) => name === 'others');
  return isWhole && edited.others === entry.updatedAt ? { entry } : { entry, edited };
}

/**
 * Merges two versions of an entry. Of each field the later version stays, so the result doesn't depend
 * on which one arrived first.
 */
export function mergeEntry(a: DatedEntry, b: DatedEntry): DatedEntry {
  const [newer, older] = moment(a.entry.updatedAt) < moment(b.entry.updatedAt) ? [b, a] : [a, b];
  const [mine, theirs] = [timesOf(newer), timesOf(older)];
  const timeIn = (times: EditTimes, name: string) => times[name] ?? times.others;

  const others = later(mine.others, theirs.others);
  const edited: EditTimes = others ? { others } : {};
  for (const name of Object.keys({ ...mine, ...theirs })) {
    const time = later(timeIn(mine, name), timeIn(theirs, name));
    if (moment(time) > moment(others)) edited[name] = time;
  }

  const merged = { ...newer.entry } as never as Fields;
  const [here, there] = [newer.entry as never as Fields, older.entry as never as Fields];
  const taken = differences(newer.entry, older.entry).filter((fields) => {
    const name = fields[0]!;
    const order = moment(timeIn(mine, name)) - moment(timeIn(theirs, name));
    const values = [here, there].map((entry) => fields.map((field) => entry[field]));
    return (order || compare(values[0]!, values[1]!)) < 0;
  });
  for (const field of taken.flat()) {
    delete merged[field];
    if (there[field] !== undefined) merged[field] = there[field];
  }
  // Devices that compare whole entries take the one that counts as later.
  if (taken.length) merged.updatedAt = justAfter(newer.entry.updatedAt);
  return withTimes(merged as never as ListEntry, edited);
}
