// @vitest-environment jsdom
import { mount, unmount, type Component } from 'svelte';
import { expect, onTestFinished, test, vi } from 'vitest';

// The hoisted call runs before the imports. jsdom lacks `matchMedia`, and it has to exist by the
// time `FoodsTaps` creates its `WideWindow`.
vi.hoisted(() =>
  Object.assign(window, { matchMedia: () => ({ matches: false, addEventListener() {} }) }),
);
import { Finder } from '@/components/food-search/finder.svelte';
import { FoodAmount } from '@/components/food-search/food-amount.svelte';
import { logFoods } from './picking';
import { FoodsTaps } from './taps.svelte';

// An empty list of toasts lets the loop in `#log` finish without showing anything.
vi.mock('./picking', () => ({ logFoods: vi.fn(async () => []), addedToast: () => ({}) }));
vi.mock('./sheets', () => ({ SHEETS: { amount: async () => ({ default: () => {} }) } }));
vi.mock('@/day', async (original) => ({ ...(await original<object>()), readDayAhead: vi.fn() }));
vi.mock('@/app/navigation', async (original) => ({
  ...(await original<object>()),
  navigateBack: vi.fn(),
}));

test('the meal that was chosen for one food isn’t used for the next', async () => {
  let taps!: FoodsTaps;
  // `FoodsTaps` registers `onDestroy` in its constructor, which Svelte allows only while a
  // component is being set up.
  const Screen: Component = () => {
    taps = new FoodsTaps(new Finder());
    return {};
  };
  const screen = mount(Screen, { target: document.body, context: new Map() });
  onTestFinished(() => unmount(screen));
  const food = { id: 1, name: 'Oats', nutrition: {} } as never;
  const hit = taps.finder.hitOf('local', food);

  // This makes meal 3, named Snacks, the target that `add` logs to.
  await taps.addTo(hit, 3, 'Snacks');
  taps.sheets.close();
  taps.slot = { meal: 0, date: '2026-03-10' };
  await taps.choose(hit);
  await taps.add(new FoodAmount(food));
  // The third argument is the slot. A target left over from `addTo` would give meal 3 here instead
  // of meal 0.
  expect(vi.mocked(logFoods).mock.lastCall![2]).toEqual(taps.slot);
});
