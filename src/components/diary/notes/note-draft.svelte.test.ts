// @vitest-environment jsdom
import { flushSync } from 'svelte';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { showError } from '@/app/notices';
import { saveDiaryNote } from '@/day';
import { pause } from '@/platform/pause';
import { NoteDraft } from './note-draft.svelte';

const day = $state({ date: '2024-05-01', stored: { notes: '' } });
vi.mock('../shown-day.svelte', () => ({ getDay: () => day }));
vi.mock('@/app/notices', () => ({ showError: vi.fn() }));
vi.mock('@/day', () => ({ saveDiaryNote: vi.fn() }));

const settled = () => pause(20);
const sent = () => vi.mocked(saveDiaryNote).mock.calls.map(([text]) => text);
let draft: NoteDraft;
let leave: () => void;

beforeEach(() => {
  day.date = '2024-05-01';
  vi.mocked(saveDiaryNote).mockReset().mockResolvedValue();
  leave = $effect.root(() => {
    draft = new NoteDraft();
  });
  flushSync();
});
afterEach(() => leave());

test('text that is typed while a slow server saves is saved when the screen closes', async () => {
  let answer = () => {};
  vi.mocked(saveDiaryNote).mockReturnValueOnce(new Promise((resolve) => (answer = resolve)));
  draft.text = 'Slept';
  void draft.save();
  void draft.save();
  draft.text = 'Slept well';
  leave();
  answer();
  await settled();
  expect(sent()).toEqual(['Slept', 'Slept well']);
});

test('a refused note isn’t sent again and again, and its text stays', async () => {
  vi.mocked(saveDiaryNote).mockRejectedValue(new Error('The disk is full.'));
  draft.text = 'Slept well';
  day.date = '2024-05-02';
  flushSync();
  await settled();
  expect(sent()).toEqual(['Slept well']);
  expect(showError).toHaveBeenCalledOnce();
  day.date = '2024-05-01';
  expect(draft.text).toBe('Slept well');
});
