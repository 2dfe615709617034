/*
 * Checks that devices which receive the same changes of a day end up with the same day. Random
 * changes are folded into an empty day with mergeDay, in different orders and with repeats, and
 * the results are compared after content has removed what may differ. Tests with fixed values then
 * cover what random ones don't spell out: an edit dated before its entry was added, the order of
 * entries, and the joining of notes.
 */
import fc from 'fast-check';
import { expect, test } from 'vitest';
import { bothNotes, mergeDay, noChange, type DayVersion } from './merge-day';
import type { DiaryItem, EditTimes, ListEntry } from './records';

const blank = noChange();
const merged = (changes: DayVersion[]) => changes.reduce(mergeDay, blank);

/**
 * Sorts the entries, because their order depends on which arrived first. So does `updatedAt`, which only
 * tells older devices that a merge has made something new.
 */
function content({ edited_at, ...day }: DayVersion) {
  const sorted = (entries: ListEntry[]) =>
    entries
      .map(({ updatedAt, ...entry }) => {
        // An entry without times of its own was edited as a whole, so its updatedAt stands for all
        // fields. This makes it equal to one that lists the same time under "others".
        const times = edited_at?.[entry.uuid] ?? (updatedAt && { others: updatedAt });
        return { ...entry, times };
      })
      .toSorted((a, b) => a.uuid.localeCompare(b.uuid));
  return {
    ...day,
    items: sorted(day.items),
    water: sorted(day.water),
    deleted_uuids: {
      items: day.deleted_uuids.items.toSorted(),
      water: day.deleted_uuids.water.toSorted(),
    },
  };
}

// There are only a few different values, so that edits often concern the same entry.
const uuid = fc.constantFrom('a', 'b', 'c', 'd');
/**
 * These differ from the uuids of the items, because edited_at holds the times of both lists under
 * the uuid alone.
 */
const glass = fc.constantFrom('e', 'f', 'g');
/**
 * Both limits are included. In the edits below, "others" is at 10 or 11 and single fields are at
 * 12 to 14, so a field's own time is always later. A merge drops field times that aren't.
 */
const timeFrom = (min: number, max = 14) =>
  fc.integer({ min, max }).map((hour) => `2026-03-05T${hour}:00:00.000Z`);
const time = timeFrom(10);
const maybeTime = fc.option(time, { nil: undefined });
const amount = fc.integer({ min: 1, max: 3 });
const entries = <Entry extends { uuid: string }>(entry: fc.Arbitrary<Entry>) =>
  fc.uniqueArray(entry, { selector: (each) => each.uuid, maxLength: 3 });
/** Each edit concerns some fields. Edits of older devices concern the whole entry. */
const edited = fc.option(
  fc.record(
    { others: timeFrom(10, 11), nutrition: timeFrom(12), meal: timeFrom(12), amount: timeFrom(12) },
    { requiredKeys: ['meal'] },
  ) as fc.Arbitrary<EditTimes>,
  { nil: undefined },
);
/**
 * A null is a value with a time and can win over a number. A key that is missing says nothing, so
 * the other version's value stays.
 */
const bodyStats = fc.dictionary(
  fc.constantFrom('weight', 'waist'),
  fc.option(amount, { nil: null }),
);
function withoutTimes<Entry extends { updatedAt?: string; edited?: EditTimes }>(entry: Entry) {
  const { edited, ...rest } = entry;
  // The entry's updatedAt is the latest of its field times. Sorting them as text works because
  // they differ only in a two-digit hour. The list is never empty, since "meal" is required.
  const updatedAt = edited ? Object.values(edited).sort().at(-1) : entry.updatedAt;
  return { ...rest, updatedAt };
}
const change: fc.Arbitrary<DayVersion> = fc
  .record({
    items: entries(
      fc.record({
        uuid,
        addedAt: time,
        updatedAt: maybeTime,
        quantity: amount,
        meal: amount,
        edited,
      }),
    ),
    water: entries(
      fc.record({ uuid: glass, amount, time: fc.constant('9:00'), updatedAt: maybeTime, edited }),
    ),
    body_stats: bodyStats,
    at: time,
    notes: fc.option(fc.constantFrom('', 'tired', 'well'), { nil: undefined }),
    deleted_uuids: fc.record({
      items: fc.uniqueArray(uuid, { maxLength: 1 }),
      water: fc.uniqueArray(glass, { maxLength: 1 }),
    }),
  })
  .map(({ at, notes, items, water, ...day }) => ({
    ...day,
    items: items.map(withoutTimes) as DiaryItem[],
    water: water.map(withoutTimes),
    edited_at: Object.fromEntries(
      [...items, ...water].flatMap(({ uuid, edited }) => (edited ? [[uuid, edited]] : [])),
    ),
    body_stats_at: Object.fromEntries(Object.keys(day.body_stats).map((key) => [key, at])),
    notes,
    notes_updated_at: notes === undefined ? undefined : at,
  }));

test('merging a day gives the same result in any order, also if changes arrive twice', () => {
  const series = fc.array(change, { maxLength: 4 });
  const arrivals = fc.tuple(series, series).chain(([phone, laptop]) => {
    const changes = [...phone, ...laptop];
    const again = fc.subarray(changes);
    // The minimum length equals the full length, so nothing is left out: five changes with two
    // repeated give all seven in a random order.
    const shuffled = again.chain((twice) =>
      fc.shuffledSubarray([...changes, ...twice], { minLength: changes.length + twice.length }),
    );
    return fc.tuple(fc.constant(changes), shuffled);
  });
  fc.assert(
    fc.property(arrivals, ([changes, shuffled]) => {
      expect(content(merged(shuffled))).toEqual(content(merged(changes)));
    }),
    { numRuns: 500 },
  );
});

test('merging the same answer twice changes nothing more', () => {
  fc.assert(
    fc.property(fc.array(change, { maxLength: 5 }), change, (changes, answer) => {
      // The days are compared without content, so even updatedAt must stay. It moves on only when
      // a merge takes fields from the older version, and the second time there are none left to
      // take.
      const once = mergeDay(merged(changes), answer);
      expect(mergeDay(once, answer)).toEqual(once);
    }),
  );
});

test('an edit counts, even if the clock was ahead when the entry was added', () => {
  const added = {
    uuid: 'a',
    name: 'Porridge',
    meal: 0,
    nutrition: {},
    addedAt: '2026-03-05T13:00Z',
  };
  // The edit is dated 50 minutes before addedAt and arrives first, yet it wins: the other version
  // has no updatedAt, which counts as time 0, and addedAt plays no part in choosing.
  const edited = { ...added, meal: 1, updatedAt: '2026-03-05T12:10Z' };
  const day = merged([edited, added].map((item) => ({ ...blank, items: [item] })));
  expect(day.items).toEqual([edited]);
});

test('entries are in the order in which they were eaten, whichever device was first', () => {
  const item = (uuid: string, hour: number) =>
    ({ uuid, addedAt: `2026-03-05T${hour}:00:00.000Z` }) as DiaryItem;
  // Lunch arrives first but is sorted last by addedAt. Porridge and tea have the same time and
  // keep their order, because the sort is stable.
  const day = merged([
    { ...blank, items: [item('lunch', 13)] },
    { ...blank, items: [item('porridge', 10), item('tea', 10)] },
  ]);
  expect(day.items.map(({ uuid }) => uuid)).toEqual(['porridge', 'tea', 'lunch']);
});

// Whole lines are compared, so "ran" isn't found in "ran far" and is added below it. Once it has
// its own line, joining again adds nothing. An empty note counts as none.
test.each([
  [null, 'mine', 'mine'],
  ['theirs', '', 'theirs'],
  ['ran far', 'ran', 'ran far\nran'],
  ['ran far\nran', 'ran', 'ran far\nran'],
])('the notes %j and %j stand one below the other', (first, second, both) => {
  expect(bothNotes(first, second)).toBe(both);
});
