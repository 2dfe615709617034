// @vitest-environment jsdom
import { flushSync } from 'svelte';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { offlineState } from '@/data/offline';
import { searchOf } from '@/domain/catalogue-search';
import { Finder } from './finder.svelte';
import { OFF_QUALITY } from './quality.svelte';
import { SOURCES, type ResultPage, type Source } from './sources';
import { FOODS, MEALS, type Found } from './tabs';

/** A request to the source `market`, which has 120 foods for every text. */
interface Asked {
  text: string;
  page: number;
  /**
   * Resolves the request with a full page, in which the given fields replace the usual ones.
   */
  answer: (page?: Partial<ResultPage>) => Promise<void>;
  fail: (message: string) => Promise<void>;
}
/**
 * Requests to both test sources land here in the order in which they were made, so the tests find
 * them by position.
 */
const asked: Asked[] = [];
const market: Source = {
  key: 'market',
  tabs: [FOODS],
  label: 'Market',
  badge: 'Market',
  colour: 'red',
  isEnabled: () => true,
  keyOf: ({ barcode }) => barcode,
  quality: OFF_QUALITY,
  search: (text, page, size) =>
    new Promise((resolve, reject) => {
      const items = Array.from({ length: size }, (_, place): Found => {
        // The number runs on across pages: with 50 a page, page 2 begins at `oat-50`. The foods
        // have no id, so this barcode is what tells them apart.
        const barcode = `${text}-${(page - 1) * size + place}`;
        return { name: barcode, barcode, completeness: (place % 10) / 10, nutrition: {} };
      });
      const answer = async (changed: Partial<ResultPage> = {}) => {
        // With 50 a page, more follows pages 1 and 2, because 50 and 100 are below 120, but
        // nothing follows page 3.
        resolve({ items, totalHits: 120, hasMore: page * size < 120, ...changed });
        // Moving the clock by 0 ms lets the promise callbacks run, so the finder has the answer
        // before the test goes on.
        await vi.advanceTimersByTimeAsync(0);
      };
      const fail = async (message: string) => {
        reject(new Error(message));
        await vi.advanceTimersByTimeAsync(0);
      };
      asked.push({ text, page, answer, fail });
    }),
};

/**
 * The copied search still writes to the same `asked`, so requests to both sources share one
 * sequence.
 */
const corner: Source = { ...market, key: 'corner', label: 'Corner' };

let finder: Finder;
let end: () => void;
beforeEach(() => {
  vi.useFakeTimers();
  asked.length = 0;
  // The finder creates effects in its constructor, which Svelte allows outside a component only
  // within a root. The fake clock is installed before, because these effects start timers.
  end = $effect.root(() => {
    finder = new Finder([...SOURCES.filter(({ list }) => list), market, corner]);
  });
  finder.choose('market');
});
afterEach(() => {
  end();
  // This store outlives the finder, so a test that went offline would otherwise affect the next
  // one.
  offlineState.update((state) => ({ ...state, online: true }));
  vi.useRealTimers();
});

/**
 * Sets the text and lets time pass. The effects are flushed first, because they start the timers
 * that the clock then fires. The default wait is just the pause after which the finder asks its
 * sources.
 */
async function type(text: string, wait = 400) {
  finder.text = text;
  flushSync();
  await vi.advanceTimersByTimeAsync(wait);
}
const shown = () => finder.hits.map(({ item }) => item.name);

test('a new source in the table gets its chip, its search and its pages', async () => {
  expect(finder.offered.map(({ key }) => key)).toEqual(['local', 'market', 'corner']);
  await type('oat');
  expect(finder.isSearching).toBe(true);
  await asked[0]!.answer();
  expect(shown()).toHaveLength(50);
  expect(finder.parts[0]).toMatchObject({ count: 50, total: 120 });
  finder.more();
  // Page 2 is still on its way, so this second call asks for nothing.
  finder.more();
  expect(asked.map(({ page }) => page)).toEqual([1, 2]);
  await asked[1]!.answer();
  expect(shown()).toHaveLength(100);
  expect(new Set(shown()).size).toBe(100);
  // `market` stays the choice but isn't offered for meals, so the first source of that tab is
  // shown instead.
  finder.open(MEALS);
  expect(finder.chosen).toEqual(['local']);
});

test('as long as no source is chosen, a search without own matches asks all of them', async () => {
  const listOf = (...names: string[]) => {
    const items = names.map((name): Found => ({ name, nutrition: {} }));
    return { items, search: searchOf(items) };
  };
  let list = $state.raw(listOf('Oats'));
  // The finder from `beforeEach` has a chosen source already. This one has none, so it may switch
  // to all sources by itself.
  const endToo = $effect.root(() => {
    finder = new Finder([...SOURCES.filter(({ list }) => list), market]);
  });
  finder.library.own = () => list;
  // Until the lists count as read, an empty result proves nothing, and the finder would stay with
  // the person's own records.
  finder.library.hasRead = true;
  expect(finder.chosen).toEqual(['local']);
  await type('oat');
  expect([finder.chosen, asked.length]).toEqual([['local'], 0]);
  await type('skyr');
  expect(finder.chosen).toEqual(['all']);
  expect(asked.map(({ text }) => text)).toEqual(['skyr']);
  // One of the results is saved. The others stay, also when the person comes back to them.
  list = listOf('Oats', 'Skyr');
  expect(finder.chosen).toEqual(['all']);
  // The stored state holds the text that was sought everywhere. Without it, the new own record
  // Skyr would switch the list back to `local`.
  finder.resume(finder.whereabouts);
  expect(finder.chosen).toEqual(['all']);
  await type('oat');
  expect(finder.chosen).toEqual(['local']);
  // Resuming must not turn the automatic source into a choice, or the search for kefir would stay
  // with `local`.
  finder.resume(finder.whereabouts);
  await type('kefir');
  expect(finder.chosen).toEqual(['all']);
  finder.choose('local');
  expect(finder.chosen).toEqual(['local']);
  endToo();
});

test('a source that shows one page alone goes on among others', async () => {
  const { alone } = corner;
  corner.alone = { size: 25, last: true };
  // `corner` is shared by all tests, so its setting is put back even if an expectation fails.
  onTestFinished(() => void (corner.alone = alone));
  finder.choose('corner');
  await type('oat');
  await asked[0]!.answer();
  expect([shown().length, finder.hasMore]).toEqual([25, false]);
  finder.choose('all');
  await type('oat');
  // `market` has nothing more to give, so whatever is left has to come from `corner`.
  await asked[1]!.answer({ items: [], hasMore: false });
  expect(finder.hasMore).toBe(true);
  finder.more();
  await asked[2]!.answer();
  // These are the 25 foods from the search alone and 25 from the next page.
  expect(finder.parts.find(({ source }) => source === corner)!.loaded).toBe(50);
});

test('a search starts when the typing pauses, and late answers are ignored', async () => {
  // After 200 ms the next text cancels the timer, so `a` is never asked for.
  await type('a', 200);
  await type('app');
  await type('apple');
  expect(asked.map(({ text }) => text)).toEqual(['app', 'apple']);
  await asked[1]!.answer();
  await asked[0]!.answer();
  expect(shown()[0]).toBe('apple-0');
  expect(shown()).toHaveLength(50);
  expect(finder.isSearching).toBe(false);
});

test('a repeated page adds nothing, and a failed page can be loaded again', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  await type('oat');
  await asked[0]!.answer();
  finder.more();
  await asked[1]!.answer({ items: finder.hits.map(({ item }) => item) });
  expect(shown()).toHaveLength(50);
  finder.more();
  // An answer without a list counts as a failure, so the next call asks for page 3 again and not
  // for page 4.
  await asked[2]!.answer({ items: undefined });
  expect(shown()).toHaveLength(50);
  finder.more();
  expect(asked.at(-1)!.page).toBe(3);
});

test('results of several sources form one list in a fixed order, and hidden sources aren’t asked', async () => {
  finder.toggle('local');
  // The order is that of the table of sources, not that in which they were switched on.
  expect(finder.chosen).toEqual(['local', 'market']);
  await type('oat');
  await asked[0]!.answer();
  expect(shown()).toHaveLength(20);
  finder.toggle('market');
  expect(finder.chosen).toEqual(['local']);
  finder.toggle('local');
  // Switching off the last source is ignored, so the list always has one.
  expect(finder.chosen).toEqual(['local']);
  finder.more();
  await type('oats');
  expect(asked).toHaveLength(1);
});

test('late results are added below those that are shown already', async () => {
  finder.toggle('corner');
  await type('oat');
  const [ofMarket, ofCorner] = asked;
  const sources = () => finder.hits.map(({ source }) => source.key);
  await ofCorner!.answer();
  await ofMarket!.answer();
  // `market` comes first in the table, but `corner` answered first and keeps the upper 20 rows.
  expect(sources()).toEqual([...Array(20).fill('corner'), ...Array(20).fill('market')]);
  const before = shown();
  finder.more();
  await asked[2]!.answer();
  expect(shown().slice(0, 40)).toEqual(before);
  expect(shown()).toHaveLength(60);
});

test('a source that doesn’t answer says why, and can be asked again', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  await type('oat');
  await asked[0]!.fail('Busy');
  expect(finder.failed.map(({ failure }) => failure)).toEqual(['Market: Busy']);
  // A failed source doesn't count as having more, although its pages aren't used up. Only an
  // explicit call asks it again.
  expect([finder.isSearching, finder.hasMore]).toEqual([false, false]);
  void finder.failed[0]!.more();
  expect(finder.failed).toEqual([]);
  await asked[1]!.answer();
  expect(shown()).toHaveLength(50);
});

test('grades can be hidden without a new search, but never all of them', async () => {
  await type('oat');
  await asked[0]!.answer();
  const filter = finder.resultsOf(market)!.filter!;
  filter.toggle('lo');
  filter.toggle('mid');
  // Completeness follows the last digit, from 0 to 0.9. Only 0.7 and above is left, which is three
  // foods in each of the five tens.
  expect(shown().map((name) => name.slice(-1))).toEqual(Array(5).fill(['7', '8', '9']).flat());
  filter.toggle('hi');
  expect([finder.hits.length, finder.loaded]).toEqual([0, 50]);
  // This is the last grade that is still shown, so the call changes nothing.
  filter.toggle('unknown');
  expect(filter.shows('unknown')).toBe(true);
  filter.reset();
  expect([shown().length, asked.length]).toEqual([50, 1]);
});

test('without a connection no source is asked', async () => {
  offlineState.update((state) => ({ ...state, online: false }));
  // The wait is long enough for a request, but offline the timer isn't even started.
  await type('oat');
  expect(asked).toEqual([]);
  expect(finder.isSearching).toBe(false);
});
