// @vitest-environment jsdom
import 'fake-indexeddb/auto';
import { beforeEach, expect, test, vi } from 'vitest';
import { HOUR } from '@/domain/lengths-of-time';
import {
  clearDraft,
  draftKey,
  loadDraft,
  loadDraftImg,
  makeDebouncedPersist,
  migrateUnscopedDrafts,
  newItemKey,
  saveDraft,
  saveDraftImg,
  sweepDrafts,
} from './drafts';

const signIn = (id: string) => localStorage.setItem('hv:userId', id);
/**
 * The marker `zv:drafts:scoped` doesn't match, because an `s` follows `:draft` there. So the lists
 * below hold drafts alone, even after a migration.
 */
const drafts = () => Object.keys(localStorage).filter((key) => key.includes(':draft:'));

beforeEach(() => {
  // This empties the local storage only. Photos stay in the database from one test to the next, so
  // a test can rely on a photo key only after saving or clearing it itself.
  localStorage.clear();
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout'] });
});

// An id wins over a prefill, but an empty string and the text `undefined` count as no id. Within a
// prefill the barcode beats the name, and a name is trimmed and put in lower case: ` Oat Milk ` by
// `Acme` ends as `oat milk|acme`.
test.each([
  [12, null, 'edit:12'],
  ['undefined', null, 'new'],
  ['', { barcode: '400' }, 'new'],
  [undefined, { name: ' Oat Milk ', brand: 'Acme' }, 'pick:name:oat milk|acme'],
  [undefined, { name: 'Oat Milk', barcode: '400' }, 'pick:barcode:400'],
  [undefined, { name: 'Soup', _mealieSlug: 'soup' }, 'pick:mealie:soup'],
  [undefined, { source_app: 'panvelo', source_external_id: '7' }, 'pick:panvelo:7'],
])('the draft of id %j made from %j is %s', (id, prefill, tail) => {
  expect(draftKey('food', id, prefill)).toBe(`zv:food:draft:${tail}`);
  signIn('3');
  expect(draftKey('food', id, prefill)).toBe(`zv:u3:food:draft:${tail}`);
});

test('a draft and its photo are kept for exactly four hours', async () => {
  const key = draftKey('food');
  saveDraft(key, { name: 'Oats', imgUrl: 'data:photo' });
  vi.advanceTimersByTime(4 * HOUR);
  // The limit itself still counts as fresh, and one millisecond more is too old. The photo's
  // address is missing from the text because it went to the database.
  expect(loadDraft(key)).toEqual({ name: 'Oats' });
  expect(await loadDraftImg(key)).toBe('data:photo');
  vi.advanceTimersByTime(1);
  expect(loadDraft(key)).toBeNull();
  expect([drafts(), await loadDraftImg(key)]).toEqual([[], null]);
});

test('a draft has the address of a photo that waits, not the one that only its page knows', async () => {
  const key = draftKey('food', 1);
  saveDraft(key, { name: 'Oats', imgUrl: 'blob:http://here.example/1#/uploads/oats.jpg' });
  expect(await loadDraftImg(key)).toBe('/uploads/oats.jpg');
});

test('a draft without its photo doesn’t get the record’s photo back', async () => {
  const key = draftKey('food', 1);
  saveDraft(key, { name: 'Oats', imgUrl: 'data:photo' });
  saveDraft(key, { name: 'Oats', imgUrl: '' });
  // The second save has no photo, so it keeps the empty `imgUrl` in the text. Spread over a
  // record, that empty value hides the old address; a missing field would let it through.
  expect({ imgUrl: '/uploads/old.jpg', ...loadDraft<object>(key) }).toEqual({
    name: 'Oats',
    imgUrl: '',
  });
  expect(await loadDraftImg(key)).toBeNull();
});

test('of many quick changes the last one is saved, after a pause or before the page closes', () => {
  const [paused, gone] = [draftKey('food', 1), draftKey('food', 2)];
  const persist = makeDebouncedPersist(paused);
  for (const name of ['O', 'Oa', 'Oat']) {
    vi.advanceTimersByTime(300);
    persist({ name });
  }
  // The changes come 300 ms apart and the delay is 400 ms, so each one cancels the timer before
  // it. The last needs its own full 400 ms.
  expect(loadDraft(paused)).toBeNull();
  vi.advanceTimersByTime(400);
  expect(loadDraft(paused)).toEqual({ name: 'Oat' });

  const leaving = makeDebouncedPersist(gone);
  leaving({ name: 'Tea' });
  leaving.flush();
  expect(loadDraft(gone)).toEqual({ name: 'Tea' });
  clearDraft(gone);
  // A timer that survived `flush` would write the deleted draft back here.
  vi.advanceTimersByTime(1000);
  expect(loadDraft(gone)).toBeNull();
});

test('a new item opens the last draft, whatever it was begun with', () => {
  saveDraft(draftKey('food', 7), { name: 'of a saved food' });
  expect(newItemKey('food')).toBe(draftKey('food'));
  for (const key of [draftKey('food'), draftKey('food', null, { name: 'Tofu' })]) {
    saveDraft(key, {});
    expect(newItemKey('food')).toBe(key);
    // Without this second both drafts would have the same `at`, and neither would be the latest.
    vi.advanceTimersByTime(1000);
  }
});

test('drafts of an earlier version belong to the person who is signed in first', async () => {
  signIn('3');
  const key = 'zv:food:draft:new';
  const scoped = draftKey('food');
  saveDraft(key, { name: 'Oats' });
  // Saving the text without a photo also starts deleting the photo under this key, so the photo
  // has to be saved afterwards.
  await saveDraftImg(key, 'data:photo');
  migrateUnscopedDrafts();
  expect(drafts()).toEqual([scoped]);
  expect(loadDraft(scoped)).toEqual({ name: 'Oats' });
  expect(await loadDraftImg(scoped)).toBe('data:photo');

  // The first run has set the marker, so the second returns at once and leaves this key alone.
  saveDraft(key, {});
  migrateUnscopedDrafts();
  expect(drafts()).toContain(key);
});

test('if a draft can’t be copied for lack of space, it stays and the next start tries again', () => {
  signIn('3');
  saveDraft('zv:meal:draft:new', { name: 'Soup' });
  const full = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('full', 'QuotaExceededError');
  });
  // The failed write ends the migration before the original is deleted and before the marker is
  // set. That is why a second run still finds the work to do.
  migrateUnscopedDrafts();
  expect(drafts()).toEqual(['zv:meal:draft:new']);
  full.mockRestore();
  migrateUnscopedDrafts();
  expect(loadDraft(draftKey('meal'))).toEqual({ name: 'Soup' });
});

test('cleaning up deletes everybody’s old and broken drafts, and no others', () => {
  // With the marker set, the sweep's own migration does nothing. Otherwise it would delete the
  // unscoped draft because nobody is signed in, and the check for broken drafts wouldn't be
  // tested.
  localStorage.setItem('zv:drafts:scoped', '1');
  saveDraft('zv:u1@10.0.0.5_81:meal:draft:new', {});
  vi.advanceTimersByTime(5 * HOUR);
  saveDraft('zv:u2:food:draft:new', {});
  // It has no `at`, so its age is unknown and `loadDraft` deletes it, however recently it was
  // written.
  localStorage.setItem('zv:food:draft:edit:1', '{"state":{}}');
  sweepDrafts();
  expect(drafts()).toEqual(['zv:u2:food:draft:new']);
});
