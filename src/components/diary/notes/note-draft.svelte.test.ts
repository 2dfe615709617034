// @vitest-environment jsdom
import { flushSync } from 'svelte';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { showError } from '@/app/notices';
import { draftKey, draftKeys, loadDraft, saveDraft } from '@/data/device/drafts';
import { addToDiaryNote, saveDiaryNote } from '@/day';
import { pause } from '@/platform/pause';
import { NoteDraft, saveKeptNotes } from './note-draft.svelte';

/**
 * This is reactive, so that a new `date` triggers the draft's effects as the real day would.
 */
const day = $state({ date: '2024-05-01', stored: { notes: '' } });
vi.mock('../shown-day.svelte', () => ({ getDay: () => day }));
vi.mock('@/app/notices', () => ({ showError: vi.fn() }));
vi.mock('@/day', () => ({ addToDiaryNote: vi.fn(), saveDiaryNote: vi.fn() }));

/**
 * Gives the promises of a save time to settle before the assertions.
 */
const settled = () => pause(20);
const sent = () => vi.mocked(addToDiaryNote).mock.calls;
let draft: NoteDraft;
let leave: () => void;

beforeEach(() => {
  localStorage.clear();
  day.date = '2024-05-01';
  day.stored.notes = '';
  vi.mocked(addToDiaryNote).mockReset().mockResolvedValue();
  // The draft creates effects in its constructor, which outside a component needs a root. `leave`
  // destroys that root, and the draft's teardown then saves, as when the screen closes.
  leave = $effect.root(() => {
    draft = new NoteDraft();
  });
  // Effects don't run at once, so this makes sure that the listeners and the teardown exist before
  // a test begins.
  flushSync();
});
afterEach(() => leave());

test('text that is typed while a slow server saves is saved when the screen closes', async () => {
  let answer = () => {};
  vi.mocked(addToDiaryNote).mockReturnValueOnce(new Promise((resolve) => (answer = resolve)));
  draft.text = 'Slept';
  void draft.save();
  // The same text is being sent already, so this call must add nothing to the list below.
  void draft.save();
  draft.text = 'Slept well';
  // The first request is still open here, so the teardown has to send the newer text itself.
  leave();
  answer();
  await settled();
  // The second call names 'Slept' as the earlier words, because that is what was sent since.
  expect(sent()).toEqual([
    ['Slept', '', '2024-05-01'],
    ['Slept well', 'Slept', '2024-05-01'],
  ]);
});

test('a refused note isn’t sent again and again, and its text stays', async () => {
  vi.mocked(addToDiaryNote).mockRejectedValue(new Error('The disk is full.'));
  draft.text = 'Slept well';
  day.date = '2024-05-02';
  // Runs the effect that notices the new date and saves the note for the old one.
  flushSync();
  await settled();
  expect(sent()).toHaveLength(1);
  expect(showError).toHaveBeenCalledOnce();
  // Back on its own date the draft shows the typed text again instead of the stored note.
  day.date = '2024-05-01';
  expect(draft.text).toBe('Slept well');
});

test('a note that was seen is replaced, also if it is written anew from the first letter', () => {
  day.stored.notes = 'Ran far';
  // This first change sees 'Ran far' and so decides that the note is replaced. The next one has
  // the same date and doesn't decide again, although the field is empty by then.
  draft.text = '';
  draft.text = 'Slept';
  void draft.save();
  expect(saveDiaryNote).toHaveBeenCalledExactlyOnceWith('Slept', '2024-05-01');
});

describe('kept words', () => {
  const keep = (text: string, date: string) =>
    saveDraft(draftKey('note', date), { date, text, earlier: '', made: '2024-05-02T10:00:00Z' });

  test('are all on their way before somebody else can sign in', () => {
    // No request ever ends, so 'Swam' would be missing if the notes waited for each other.
    vi.mocked(addToDiaryNote).mockReturnValue(new Promise(() => {}));
    keep('Ran', '2024-05-01');
    keep('Swam', '2024-05-02');
    saveKeptNotes();
    expect(sent().map(([text]) => text)).toEqual(['Ran', 'Swam']);
  });

  test('are saved without deleting those that were typed since', async () => {
    let answer = () => {};
    vi.mocked(addToDiaryNote)
      .mockReturnValueOnce(new Promise((resolve) => (answer = resolve)))
      .mockReturnValue(new Promise(() => {}));
    keep('Ran', day.date);
    saveKeptNotes();
    draft.text = 'Slept';
    void draft.save();
    answer();
    await settled();
    expect(loadDraft(draftKey('note', day.date))).toMatchObject({ text: 'Slept' });
  });

  test('belong to their writer, also if the session ends', async () => {
    vi.mocked(addToDiaryNote).mockRejectedValue(new Error('Sign in first.'));
    localStorage.setItem('hv:userId', '7');
    draft.text = 'Slept';
    // The key was made with the first letter, while the writer was signed in. The save on leaving
    // must still use it.
    localStorage.removeItem('hv:userId');
    leave();
    await settled();
    // Nobody is signed in now, so the kept note must not be found until its writer is back.
    expect(draftKeys('note')).toEqual([]);
    localStorage.setItem('hv:userId', '7');
    expect(draftKeys('note')).toHaveLength(1);
  });
});
