// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import { accountChanged } from '@/app/session';
import { ZvApi } from '@/data/api';
import { Library } from './library.svelte';
import { FOODS } from './tabs';

// Loading waits for the lists of all tabs, so meals and recipes answer with empty ones. Only the
// two reads of foods are set by each test.
vi.mock('@/data/api', () => ({
  ZvApi: {
    getFoods: vi.fn(),
    getMeals: async () => [],
    getRecipes: async () => [],
    getGroupFoods: vi.fn(),
    getGroupMeals: async () => [],
    getGroupRecipes: async () => [],
  },
}));

/**
 * A new library that hasn't loaded anything can only show what an earlier one left behind.
 */
const shown = () => new Library().own(FOODS).items.map(({ name }) => name);

test('the last list shows at once, but never to somebody else', async () => {
  const oats = [{ id: 1, name: 'Oats', nutrition: {} }] as never;
  vi.mocked(ZvApi.getFoods).mockResolvedValue(oats);
  await new Library().load();
  expect(shown()).toEqual(['Oats']);

  let answer = (_: never) => {};
  vi.mocked(ZvApi.getFoods).mockReturnValue(new Promise((resolve) => (answer = resolve)));
  const late = new Library().load();
  // The account changes while the read is under way. Its answer is kept under the old account, so
  // the next library starts empty.
  accountChanged();
  answer(oats);
  await late;
  expect(shown()).toEqual([]);
});

test('a failed read of shared foods doesn’t look like an empty list, and is repeated', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const soup = { id: 9, name: 'Soup', nutrition: {}, _shared_by: 'Ann' };
  vi.mocked(ZvApi.getFoods).mockResolvedValue([]);
  vi.mocked(ZvApi.getGroupFoods)
    .mockRejectedValueOnce(new Error('Busy'))
    .mockResolvedValue([soup] as never);
  const library = new Library();
  await library.loadShared();
  expect(library.hasFailed).toBe(true);
  // `load` clears the failure and starts the shared read again, which succeeds this time. Soup
  // stays in the list because it carries `_shared_by`.
  await library.load();
  expect(library.hasFailed).toBe(false);
  expect(library.shared(FOODS).items).toEqual([soup]);
});
