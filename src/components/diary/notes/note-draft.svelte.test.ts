// @vitest-environment jsdom
import { flushSync } from 'svelte';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { showError } from '@/app/notices';
import { addToDiaryNote, saveDiaryNote } from '@/day';
import { pause } from '@/platform/pause';
import { NoteDraft } from './note-draft.svelte';

const day = $state({ date: '2024-05-01', stored: { notes: '' } });
vi.mock('../shown-day.svelte', () => ({ getDay: () => day }));
vi.mock('@/app/notices', () => ({ showError: vi.fn() }));
vi.mock('@/day', () => ({ addToDiaryNote: vi.fn(), saveDiaryNote: vi.fn() }));

const settled = () => pause(20);
const sent = () => vi.mocked(addToDiaryNote).mock.calls;
let draft: NoteDraft;
let leave: () => void;

beforeEach(() => {
  day.date = '2024-05-01';
  day.stored.notes = '';
  vi.mocked(addToDiaryNote).mockReset().mockResolvedValue();
  leave = $effect.root(() => {
    draft = new NoteDraft();
  });
  flushSync();
});
afterEach(() => leave());

test('text that is typed while a slow server saves is saved when the screen closes', async () => {
  let answer = () => {};
  vi.mocked(addToDiaryNote).mockReturnValueOnce(new Promise((resolve) => (answer = resolve)));
  draft.text = 'Slept';
  void draft.save();
  void draft.save();
  draft.text = 'Slept well';
  leave();
  answer();
  await settled();
  expect(sent()).toEqual([
    ['Slept', '', '2024-05-01'],
    ['Slept well', 'Slept', '2024-05-01'],
  ]);
});

test('a refused note isn’t sent again and again, and its text stays', async () => {
  vi.mocked(addToDiaryNote).mockRejectedValue(new Error('The disk is full.'));
  draft.text = 'Slept well';
  day.date = '2024-05-02';
  flushSync();
  await settled();
  expect(sent()).toHaveLength(1);
  expect(showError).toHaveBeenCalledOnce();
  day.date = '2024-05-01';
  expect(draft.text).toBe('Slept well');
});

test('a note that was seen is replaced, also if it is written anew from the first letter', () => {
  day.stored.notes = 'Ran far';
  draft.text = '';
  draft.text = 'Slept';
  void draft.save();
  expect(saveDiaryNote).toHaveBeenCalledExactlyOnceWith('Slept', '2024-05-01');
});
