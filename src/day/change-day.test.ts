/*
 * Checks that edits of a diary day survive overlapping reads, failing saves, other devices and a
 * change of account. `changeDay` and `loadEntry` run against a backend in memory, and each test
 * compares what it has stored with what `currentEntry` shows. Single tests hold back or fail one
 * answer to force a certain order, and a property test tries random orders. The stores and the
 * backend are shared by all tests, so both are emptied before each one.
 */
import fc from 'fast-check';
import { get } from 'svelte/store';
import { beforeEach, expect, test, vi } from 'vitest';
import { accountChanged, onAccountChange } from '@/app/session';
import { resizeItem } from '@/domain/amount';
import { addItems, changeItem, DayChanged, removeItem, setNote, wholeDay } from '@/domain/day';
import { noChange } from '@/domain/merge-day';
import type { DateKey, DiaryDay, DiaryItem, DiaryWritePayload } from '@/domain/records';
import { changeDay } from './change-day';
import { changeOnPhone } from './change-on-phone';
import { readDayAhead } from './read-day';
import { loadEntry, resetDiaryState } from './load';
import { currentDate, currentEntry, diaryLoadError } from './state';

/** Stores whole days like a phone's database: what a write leaves out is deleted. */
const backend = vi.hoisted(() => ({
  days: new Map<string, DiaryDay>(),
  getDiaryDate: vi.fn<(date: string) => Promise<DiaryDay>>(),
  saveDiaryDate: vi.fn<(date: string, day: DiaryWritePayload) => Promise<DiaryDay>>(),
}));
vi.mock('@/data/api', () => ({ ZvApi: backend }));

const DAY = '2024-05-01';
const NEXT = '2024-05-02';

const read = async (date: DateKey) => backend.days.get(date) ?? wholeDay(date, null);
/**
 * `deleted_uuids` is an instruction to the backend and not part of the day, so it isn't stored.
 * The copy keeps later changes to the caller's object out of the stored day.
 */
async function save(date: DateKey, { deleted_uuids: _, ...day }: DiaryWritePayload) {
  const saved = structuredClone({ ...day, date });
  backend.days.set(date, saved);
  return saved;
}
/**
 * 200 kcal belong to the portion of 100 g, which is the basis for the resized amount below.
 */
const item = (uuid: string): DiaryItem => ({
  uuid,
  meal: 0,
  name: uuid,
  portion: 100,
  unit: 'g',
  nutrition: { calories: 200 },
});
/**
 * Returns an edit in the form that `changeDay` takes: a function from the day as it is to the day
 * as it should be.
 */
const add = (uuid: string) => (day: DiaryDay) => addItems(day, [item(uuid)]);
const uuids = (day: DiaryDay | null | undefined) => day?.items.map(({ uuid }) => uuid);
const shown = () => uuids(get(currentEntry));

beforeEach(() => {
  // `mockReset` also discards answers that a test has prepared for one call but not used, so none
  // reaches the next test.
  backend.days.clear();
  backend.getDiaryDate.mockReset().mockImplementation(read);
  backend.saveDiaryDate.mockReset().mockImplementation(save);
  resetDiaryState();
});

test('a change from a page that was left open keeps what other devices wrote', async () => {
  await changeDay(DAY, add('soup'));
  await loadEntry(DAY);
  const known = backend.days.get(DAY)!;
  // Changes the stored day behind the page's back. The page still shows it without note and
  // weight.
  backend.days.set(DAY, { ...known, notes: 'Rainy', body_stats: { weight: 80 } });

  // Nutrition is that of one portion: 150 g instead of 100 g turn 200 kcal into 300, and the
  // quantity of 2 doesn't double them.
  const amount = resizeItem(item('soup'), { portion: 150, unit: 'g', quantity: 2 });
  await changeDay(DAY, (day) => changeItem(day, 'soup', amount));
  expect(backend.days.get(DAY)).toMatchObject({
    notes: 'Rainy',
    body_stats: { weight: 80 },
    items: [{ portion: 150, quantity: 2, nutrition: { calories: 300 } }],
  });
  expect(get(currentEntry)).toEqual(backend.days.get(DAY));
});

test('a note that a sync brings to a phone while an entry is logged is kept', async () => {
  await loadEntry(DAY);
  const edit = { date: DAY, edit: add('soup'), isSignedIn: () => true, check: () => {} };
  // The first save finds that a sync has just replaced the day, and throws. The edit has to be
  // applied again to the new day, which the second save then stores with both the note and the
  // soup.
  backend.saveDiaryDate.mockImplementationOnce(async () => {
    backend.days.set(DAY, { ...wholeDay(DAY, null), notes: 'Of the laptop' });
    throw new DayChanged();
  });
  expect(uuids(await changeOnPhone(edit))).toEqual(['soup']);
  expect(get(currentEntry)).toMatchObject({ notes: 'Of the laptop', items: [{ uuid: 'soup' }] });
});

test('an entry that is being saved to one day doesn’t show on another', async () => {
  await loadEntry(DAY);
  // Keeps each state that the store goes through, since a wrong entry might show for a moment only
  // and be gone at the end.
  const seen: (string[] | undefined)[] = [];
  const stop = currentEntry.subscribe((day) => seen.push(uuids(day)));
  await Promise.all([changeDay(NEXT, add('soup')), changeDay(DAY, add('bun'))]);
  stop();
  expect(seen.flat()).not.toContain('soup');
  expect(shown()).toEqual(['bun']);
});

test('an edit does not wait for a server that hangs', async () => {
  await loadEntry(DAY);
  // This read never ends. Within the two seconds that pass below, the edit must go on from the day
  // that is already known.
  backend.getDiaryDate.mockReturnValue(new Promise(() => {}));
  vi.useFakeTimers();
  const saving = changeDay(DAY, add('soup'));
  await vi.advanceTimersByTimeAsync(2000);
  vi.useRealTimers();
  expect(uuids(backend.days.get(DAY))).toEqual(['soup']);
  expect(uuids(await saving)).toEqual(['soup']);
});

test('who looks at another day while an entry is saved can correct it right after', async () => {
  await loadEntry(DAY);
  let answer = (_: DiaryDay) => {};
  // Holds the save back until `answer` is called. The promise's function runs at once, so `answer`
  // is already the real one when the test goes on.
  backend.saveDiaryDate.mockReturnValueOnce(new Promise((resolve) => (answer = resolve)));
  const logging = changeDay(DAY, add('soup'));
  await vi.waitFor(() => expect(backend.saveDiaryDate).toHaveBeenCalled());
  // From here on reads hang, so the later correction can only build on what the save has returned.
  backend.getDiaryDate.mockReturnValue(new Promise(() => {}));
  currentDate.set(NEXT);
  // Does by hand what the backend would have done: stores the payload that `changeDay` sent, and
  // returns the saved day.
  answer(await save(DAY, backend.saveDiaryDate.mock.lastCall![1]));
  await logging;
  currentDate.set(DAY);
  // `changeItem` throws if the entry isn't there, so this succeeds only if the soup is still known
  // after the visit to the other day.
  await changeDay(DAY, (day) => changeItem(day, 'soup', { meal: 1 }));
  expect(backend.days.get(DAY)!.items).toMatchObject([{ uuid: 'soup', meal: 1 }]);
});

test('if the second of three quick edits fails, only that one is undone', async () => {
  await loadEntry(DAY);
  const seen: (string[] | undefined)[] = [];
  const stop = currentEntry.subscribe((day) => seen.push(uuids(day)));
  // The first save works, the second fails, and the third gets the usual behaviour again.
  backend.saveDiaryDate.mockImplementationOnce(save).mockRejectedValueOnce(new Error('Full'));
  const edits = ['a', 'b', 'c'].map((uuid) => changeDay(DAY, add(uuid)));

  const outcomes = await Promise.allSettled(edits);
  stop();
  expect(outcomes.map(({ status }) => status)).toEqual(['fulfilled', 'rejected', 'fulfilled']);
  expect(shown()).toEqual(['a', 'c']);
  expect(uuids(backend.days.get(DAY))).toEqual(['a', 'c']);
  // All three entries show before the saves have finished.
  expect(seen).toContainEqual(['a', 'b', 'c']);
  // From then on there may be only two states, with b and without it. If the screen followed each
  // save instead, it would fall back to a day without c in between.
  const later = seen.slice(seen.findIndex((day) => day?.length === 3));
  expect(new Set(later.map(String))).toEqual(new Set(['a,b,c', 'a,c']));
});

test('editing an entry that is gone shows an error and the current day', async () => {
  await changeDay(DAY, add('a'));
  await loadEntry(DAY);
  // Empties the stored day without the page knowing. `noChange` is spread first, so the fields of
  // the empty day win over it.
  await save(DAY, {
    ...noChange(),
    ...wholeDay(DAY, null),
    notes: 'Empty',
  });
  backend.saveDiaryDate.mockClear();

  const meals: unknown[] = [];
  const stop = currentEntry.subscribe((day) => meals.push(day?.items[0]?.meal));
  const change = changeDay(DAY, (day) => changeItem(day, 'a', { meal: 1 }));
  await expect(change).rejects.toThrow('no longer in your diary');
  stop();
  // The edit shows at once as meal 1. When it fails, the page shows the stored day, which has no
  // entries any more.
  expect(meals).toEqual([0, 1, undefined]);
  expect(get(currentEntry)!.notes).toBe('Empty');
  // Removing an entry that is gone already has the wished result, so it neither rejects nor saves.
  await changeDay(DAY, (day) => removeItem(day, 'a'));
  expect(backend.saveDiaryDate).not.toHaveBeenCalled();
});

test('loading a day waits for earlier edits, and shows no day that was left since', async () => {
  const edit = changeDay(DAY, add('a'));
  // The first load returns its day with the edit in it, but must not put it on the screen, because
  // the second load has moved on to the next date.
  const [day] = await Promise.all([loadEntry(DAY), loadEntry(NEXT), edit]);
  expect(uuids(day)).toEqual(['a']);
  expect(get(currentEntry)?.date).toBe(NEXT);
  await changeDay(DAY, add('b'));
  expect(shown()).toEqual([]);
});

test('a day that can’t be read doesn’t look empty', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  backend.getDiaryDate.mockRejectedValueOnce(new Error('Offline'));
  expect(await loadEntry(DAY)).toBeNull();
  expect([get(currentEntry), get(diaryLoadError)]).toEqual([null, true]);
  let answer = (_: DiaryDay) => {};
  backend.getDiaryDate.mockReturnValueOnce(new Promise((resolve) => (answer = resolve)));
  const edit = changeDay(DAY, add('a'));
  // While the read is pending, the new entry shows but the error stays: the rest of the day is
  // still unknown. It goes away only when the read succeeds.
  await vi.waitFor(() => expect([shown(), get(diaryLoadError)]).toEqual([['a'], true]));
  answer(wholeDay(DAY, null));
  await edit;
  expect([shown(), get(diaryLoadError)]).toEqual([['a'], false]);
});

test('after a change of account, no late edit or answer reaches the next person', async () => {
  const stop = onAccountChange(resetDiaryState);
  await loadEntry(DAY);
  let answer = (_: DiaryDay) => {};
  backend.getDiaryDate.mockReturnValueOnce(new Promise((resolve) => (answer = resolve)));
  const edits = [changeDay(DAY, add('old')), changeDay(DAY, add('older'))];
  const load = loadEntry(DAY);
  // One read was for the first load and the other is the one held back. The second edit is waiting
  // behind it.
  await vi.waitFor(() => expect(backend.getDiaryDate).toHaveBeenCalledTimes(2));

  accountChanged();
  expect(get(currentEntry)).toBeNull();
  await loadEntry(DAY);
  // The late answer carries another person's entry. It must be neither shown nor saved, and both
  // edits must reject, the one that was reading and the one still waiting.
  answer(wholeDay(DAY, { items: [item('theirs')] }));
  for (const edit of edits) await expect(edit).rejects.toThrow('switched accounts');
  expect(await load).toBeNull();
  expect([shown(), backend.days.size]).toEqual([[], 0]);
  expect(get(currentDate)).toBe(DAY);
  stop();
});

test('edits lose nothing, however they overlap', async () => {
  // A step edits or loads one of two dates. `which` picks the entry to change or remove, and
  // `fails` is ignored for a load.
  const edit = fc.record({
    date: fc.constantFrom(DAY, NEXT),
    fails: fc.boolean(),
    kind: fc.constantFrom('add', 'change', 'remove', 'note', 'load'),
    which: fc.nat(5),
  });
  await fc.assert(
    fc.asyncProperty(fc.scheduler(), fc.array(edit, { maxLength: 12 }), async (turns, steps) => {
      backend.days.clear();
      resetDiaryState();
      const failing = new Set<string>();
      const expected = new Map([DAY, NEXT].map((date) => [date, wholeDay(date, null)]));
      // The scheduler decides when each read and save goes ahead, so that fast-check can try many
      // orders and repeat one that fails.
      backend.getDiaryDate.mockImplementation(turns.scheduleFunction(read));
      backend.saveDiaryDate.mockImplementation(
        turns.scheduleFunction(async (date: DateKey, day: DiaryWritePayload) => {
          if (failing.has(day.notes)) throw new Error('Full');
          return save(date, day);
        }),
      );

      const runs = steps.map(({ date, fails, kind, which }, step) => {
        if (kind === 'load') return loadEntry(date);
        // Each edit writes its number into the day's notes, so that the backend knows which one has
        // to fail.
        const sign = `${step}`;
        if (fails) failing.add(sign);
        const apply = (day: DiaryDay) => {
          // The remainder always hits an existing entry: 5 on a day with three entries gives index
          // 2. On an empty day no entry is found, and a change then leaves the items alone.
          const uuid = day.items[which % (day.items.length || 1)]?.uuid ?? '';
          const edited =
            kind === 'add'
              ? add(sign)(day)
              : kind === 'remove'
                ? removeItem(day, uuid)
                : kind === 'change' && uuid
                  ? changeItem(day, uuid, { meal: step })
                  : day;
          // The note is set even if nothing else has changed, so that each edit has something to
          // save and can be made to fail.
          return setNote(edited, sign);
        };
        // The expected day takes the successful edits in the order in which they were called. A
        // failed one must leave no trace.
        if (!fails) expected.set(date, apply(expected.get(date)!));
        return changeDay(date, apply);
      });
      await turns.waitFor(Promise.allSettled(runs));

      for (const [date, { items, notes }] of expected)
        expect(await read(date)).toMatchObject({ items, notes });
      const day = get(currentEntry);
      // What is on the screen must agree with what is stored, whatever order the answers came in.
      if (day) expect(day).toMatchObject(await read(day.date));
    }),
    { numRuns: 300 },
  );
});

test('a day that was read early is used for one edit, and a failed early read for none', async () => {
  readDayAhead(DAY);
  await changeDay(DAY, add('soup'));
  // The edit has used the early read instead of asking again. The next edit reads anew, as other
  // devices may have written since.
  expect(backend.getDiaryDate).toHaveBeenCalledOnce();
  await changeDay(DAY, add('bread'));
  expect(backend.getDiaryDate).toHaveBeenCalledTimes(2);

  // Only the early read fails. The edit must not inherit that failure, but read the day itself.
  backend.getDiaryDate.mockRejectedValueOnce(new Error('Not now'));
  readDayAhead(DAY);
  await changeDay(DAY, add('cake'));
  expect(uuids(backend.days.get(DAY))).toEqual(['soup', 'bread', 'cake']);
});
