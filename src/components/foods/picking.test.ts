// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import { ZvApi } from '@/data/api';
import { addDiaryItem } from '@/day';
import { AmountDraft } from './draft.svelte';
import type { Finder } from './finder.svelte';
import { logFood } from './picking';
import { FOODS } from './tabs';

vi.mock('@/data/api', () => ({ ZvApi: { createFood: vi.fn() } }));
vi.mock('@/day', () => ({ addDiaryItem: vi.fn() }));

test('a food from elsewhere is made once, and logged with the amount that was chosen', async () => {
  // The catalogue knew the product already, with an amount of its own.
  const known = { id: 7, imgUrl: 'kept', portion: 330, nutrition: { calories: 139 } };
  vi.mocked(ZvApi.createFood).mockResolvedValue(known as never);
  vi.mocked(addDiaryItem).mockRejectedValueOnce(new Error('Not now'));

  const draft = new AmountDraft({ name: 'Cola', barcode: '1', nutrition: { calories: 42 } });
  draft.portion = '250';
  draft.quantity = '2';
  const slot = { meal: 1, date: '2026-03-10' };
  const log = () => logFood({ tab: FOODS, isMixed: false } as Finder, draft, slot);
  await expect(log()).rejects.toThrow('Not now');
  await log();

  expect(ZvApi.createFood).toHaveBeenCalledOnce();
  expect(addDiaryItem).toHaveBeenLastCalledWith(
    expect.objectContaining({
      ...{ id: 7, imgUrl: 'kept', portion: 250, quantity: 2, nutrition: { calories: 105 } },
    }),
    1,
    '2026-03-10',
  );
});
