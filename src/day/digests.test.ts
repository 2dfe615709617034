import { get } from 'svelte/store';
import { expect, test, vi } from 'vitest';
import { startSignedIn } from '../../dev/phone/signed-in';

const asked: unknown[] = [];
vi.mock('@/data/api', async (original) => {
  const { ZvApi, ...rest } = await original<typeof import('@/data/api')>();
  const get = (api: typeof ZvApi, name: 'getDiaryDate') => (date: string) => {
    asked.push(date ?? name);
    return api[name](date);
  };
  return { ...rest, ZvApi: new Proxy(ZvApi, { get }) };
});

test('after a sync a phone reads only the days that have changed', async () => {
  const { laptop, fullSync } = await startSignedIn();
  const log = (date: string, amount: number) =>
    laptop.put(`/diary/${date}`, { water: [{ uuid: `${amount}`, amount, time: '' }] });
  await log('2026-03-04', 100);
  await log('2026-03-05', 200);
  await fullSync();

  const { dayDigests, readDigests } = await import('.');
  const { followDigests } = await import('./digests');
  const { onNews } = await import('@/app/news');
  const heard = vi.fn();
  onNews(heard);
  followDigests();
  await readDigests();
  asked.length = 0;
  await fullSync(true);
  expect([asked, heard.mock.calls]).toEqual([[], []]);

  await log('2026-03-05', 300);
  await fullSync(true);
  const water = () => [...get(dayDigests)!.values()].map((day) => day.water).sort();
  await vi.waitFor(() => expect(water()).toEqual([100, 500]));
  expect(asked).toEqual(['2026-03-05']);
  expect(heard).toHaveBeenCalledWith({ days: ['2026-03-05'], more: false });

  // Another program in the page doesn't say what it has changed.
  window.dispatchEvent(new Event('zv:sync-complete'));
  await vi.waitFor(() => expect(asked).toEqual(['2026-03-05', 'getAllDiary']));
  expect(heard).toHaveBeenLastCalledWith({});
});
