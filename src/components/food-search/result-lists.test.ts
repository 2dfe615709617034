// @vitest-environment jsdom
import { createRawSnippet, flushSync, mount, unmount, type Component } from 'svelte';
import { expect, onTestFinished, test, vi } from 'vitest';

// Hoisted above the imports, because modules may ask for matchMedia as soon as they load. The same
// query object is returned each time.
vi.hoisted(() => {
  const query = { matches: true, addEventListener() {}, removeEventListener() {} };
  Object.assign(window, { matchMedia: () => query });
});
import { Finder, setFinder } from './finder.svelte';
import { OFF_QUALITY } from './quality.svelte';
import ResultLists from './ResultLists.svelte';
import type { Source } from './sources';
import { FOODS } from './tabs';

/**
 * The one hit has a completeness of 0.1. That is below 0.4, so OFF_QUALITY grades it "lo", which
 * the filter test relies on.
 */
const market: Source = {
  key: 'market',
  tabs: [FOODS],
  label: 'Market',
  badge: 'Market',
  colour: 'red',
  isEnabled: () => true,
  keyOf: ({ name }) => name,
  quality: OFF_QUALITY,
  search: async () => ({
    items: [{ name: 'Oats', completeness: 0.1, nutrition: {} }],
    totalHits: 1,
    hasMore: false,
  }),
};

/**
 * Differs from the market only in its key and in a search that always rejects.
 */
const closed: Source = {
  ...market,
  key: 'closed',
  // A plain Error, not a ServerError, so its message becomes part of the failure text.
  search: () => Promise.reject(new Error('The shop is closed.')),
};

test('a source that fails doesn’t push the hits of another one down', async () => {
  vi.useFakeTimers();
  let finder!: Finder;
  // The finder is set while the component is being initialised, before ResultLists runs, and is
  // kept outside so that the test can drive it.
  const Screen: Component = (place) => {
    finder = setFinder(new Finder([closed, market]));
    finder.choose('all');
    return ResultLists(place, { taps: { choose() {} } });
  };
  const screen = mount(Screen, { target: document.body, context: new Map() });
  onTestFinished(() => {
    vi.useRealTimers();
    return unmount(screen);
  });
  finder.text = 'oats';
  flushSync();
  // The async variant also lets promises settle between timers, which the searches need to deliver
  // their answers.
  await vi.advanceTimersByTimeAsync(1000);
  flushSync();
  // The pattern checks the order: the hit comes first and the failure after it. The s flag lets
  // the dot match line breaks as well.
  expect(document.body.textContent).toMatch(/Oats.*The shop is closed/s);
});

test('results that a filter hides don’t count as "nothing found"', async () => {
  vi.useFakeTimers();
  let finder!: Finder;
  const empty = createRawSnippet(() => ({ render: () => '<p>Nothing found</p>' }));
  const Screen: Component = (place) => {
    finder = setFinder(new Finder([market]));
    finder.choose('market');
    return ResultLists(place, { taps: { choose() {} }, empty });
  };
  const screen = mount(Screen, { target: document.body, context: new Map() });
  onTestFinished(() => {
    vi.useRealTimers();
    return unmount(screen);
  });
  const shown = () => {
    flushSync();
    return document.body.textContent;
  };
  // Shows that the snippet does appear without a search, so its absence at the end means
  // something.
  expect(shown()).toContain('Nothing found');

  finder.text = 'oats';
  flushSync();
  await vi.advanceTimersByTimeAsync(1000);
  expect(shown()).toContain('Oats');
  // Hides the grade of the only hit. The toggle takes effect because three other grades remain
  // visible.
  finder.resultsOf(market)!.filter!.toggle('lo');
  expect(shown()).toContain('1 result hidden');
  expect(shown()).not.toContain('Nothing found');
});
