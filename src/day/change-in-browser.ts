import { portableAssetUrl } from '@/app/runtime';
import { ZvApi } from '@/data/api';
import { crossOut, DayUnread, sendDraft, writeDown } from '@/data/offline';
import { afterAll, wholeDay, writePayload } from '@/domain/day';
import { MINUTE, SECOND } from '@/domain/lengths-of-time';
import type { DateKey, DiaryDay, Draft } from '@/domain/records';
import { noLongerThan } from '@/platform/pause';
import { serverNowIso } from '@/platform/server-clock';
import { inTurn, takeDay } from './read-day';
import { tellSaved } from './saved';
import { ShownEdit } from './shown-edit';
import { expectedDay, lastKnown, type DayChange, type DayEdit } from './state';

/** If the server is slow, or the browser's storage hangs, an edit waits no longer than this. */
const PATIENCE = SECOND;

/**
 * A browser writes the edit down at once, as it changes the day that is shown, because the page may be
 * closed before the server answers. Then it shows the edit, reads the day, edits it and sends that.
 */
export async function changeInBrowser({ date, edit, isSignedIn, check }: DayChange) {
  // Another tab may send the draft, so the change itself is later.
  const [drafted, at] = [serverNowIso(), serverNowIso()];
  const stored = storeDraft(date, edit, drafted);
  const shown = new ShownEdit(date, edit, noLongerThan(PATIENCE, stored), isSignedIn);

  async function save(): Promise<DiaryDay> {
    const before = await dayToEdit(date);
    check();
    const after = shown.applyTo(before);
    const draft = await stored;
    if (after === before) {
      // The edit did change the day that its person saw. The server merges, so it may come twice.
      if (draft) await sendDraft(draft);
      return before;
    }
    const payload = writePayload(before, after, timeOn(before, at), portableAssetUrl);
    return wholeDay(date, await ZvApi.saveDiaryDate(date, { ...payload, draft }));
  }

  return inTurn(date, async () => {
    await shown.begun;
    try {
      const saved = await save();
      shown.finish(saved);
      if (isSignedIn()) tellSaved(saved);
      return saved;
    } catch (error) {
      shown.undo();
      // Another person's outbox is open by now, and the draft isn't in that one.
      const draft = isSignedIn() && (await stored);
      if (draft) await crossOut(draft);
      throw error;
    }
  });
}

/**
 * Returns the time of a change of this day. A change that waits may have a time from the future, if the clock
 * was wrong or unknown when it was made. This one is later all the same.
 */
function timeOn(day: DiaryDay, at: string): string {
  const time = afterAll(day, at);
  return Date.parse(time) > Date.parse(serverNowIso()) + MINUTE ? time : at;
}

/** Stores an edit of the day that is shown. If there is no room, the edit goes on without that. */
async function storeDraft(date: DateKey, edit: DayEdit, at: string): Promise<Draft | undefined> {
  try {
    const before = expectedDay(date);
    const after = edit(before);
    if (after === before) return undefined;
    return await writeDown(date, writePayload(before, after, timeOn(before, at), portableAssetUrl));
  } catch {
    return undefined;
  }
}

/**
 * Returns the day as it is now. If the server is slow, the last known version is used instead,
 * because the server merges changes.
 */
function dayToEdit(date: DateKey): Promise<DiaryDay> {
  const fresh = takeDay(date).catch((error) => {
    if (error instanceof DayUnread) return wholeDay(date, error.written);
    throw error;
  });
  const last = lastKnown(date);
  return last ? noLongerThan(PATIENCE, fresh, last) : fresh;
}
