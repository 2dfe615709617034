import { accountGeneration } from '@/app/session';
import { portableAssetUrl } from '@/app/runtime';
import { ZvApi } from '@/data/api';
import { crossOut, DayUnread, sendDraft, writeDown } from '@/data/offline';
import { DayChanged, wholeDay, writePayload } from '@/domain/day';
import { MINUTE, SECOND } from '@/domain/lengths-of-time';
import { oneByOne } from '@/domain/one-by-one';
import type { DateKey, DiaryDay, Draft } from '@/domain/records';
import { translate } from '@/i18n';
import { isNative } from '@/platform/native';
import { noLongerThan, pause } from '@/platform/pause';
import { tellSaved } from './saved';
import { ShownEdit } from './shown-edit';
import { expectedDay, lastKnown, type DayEdit } from './state';

const turns = new Map<DateKey, ReturnType<typeof oneByOne>>();

/** Runs all work on one date one after the other, including reads. */
export function inTurn<Result>(date: DateKey, work: () => Promise<Result>): Promise<Result> {
  const line = turns.get(date) ?? oneByOne();
  turns.set(date, line);
  return line(work);
}

const READ_FOR = MINUTE;
const ahead = new Map<DateKey, Promise<DiaryDay>>();

export async function readDay(date: DateKey): Promise<DiaryDay> {
  // What was read early is out of date now.
  ahead.delete(date);
  return wholeDay(date, await ZvApi.getDiaryDate(date));
}

/**
 * Reads a day early for an edit that will follow soon, so that the edit doesn't have to wait for
 * the answer.
 */
export function readDayAhead(date: DateKey): void {
  // A phone reads its own database, which takes no time.
  if (isNative) return;
  const read = readDay(date);
  const forget = () => ahead.get(date) === read && ahead.delete(date);
  ahead.set(date, read);
  read.catch(forget);
  setTimeout(forget, READ_FOR);
}
function takeAhead(date: DateKey): Promise<DiaryDay> | undefined {
  const read = ahead.get(date);
  ahead.delete(date);
  return read?.catch(() => readDay(date));
}

/** Called when somebody else signs in, who must not wait for the work of the last person. */
export function forgetTurns(): void {
  turns.clear();
  ahead.clear();
}

/** If the server is slow, or the browser's storage hangs, an edit waits no longer than this. */
const PATIENCE = SECOND;
/**
 * In milliseconds. On a phone an edit is shown only when the database has stored it, so that an app
 * killed in that moment loses nothing that was visible. A busy database delays it no longer than
 * this.
 */
const MOMENT = 100;

/**
 * Returns the day as it is now. If the server is slow, the last known version is used instead,
 * because the server merges changes.
 */
function dayToEdit(date: DateKey): Promise<DiaryDay> {
  const fresh = (takeAhead(date) ?? readDay(date)).catch((error) => {
    if (error instanceof DayUnread) return wholeDay(date, error.written);
    throw error;
  });
  const last = isNative ? null : lastKnown(date);
  return last ? noLongerThan(PATIENCE, fresh, last) : fresh;
}

/**
 * Stores an edit in the browser while the server is still being asked for the day, because the page
 * may be closed before the answer comes. If there is no room, the edit goes on without that.
 */
async function storeDraft(date: DateKey, edit: DayEdit): Promise<Draft | undefined> {
  if (isNative) return undefined;
  try {
    const before = expectedDay(date);
    const after = edit(before);
    if (after === before) return undefined;
    return await writeDown(date, writePayload(before, after, portableAssetUrl));
  } catch {
    return undefined;
  }
}

/** Starts again as long as the day was changed elsewhere between reading and saving it. */
async function untilUnchanged<Saved>(save: () => Promise<Saved>): Promise<Saved> {
  for (;;)
    try {
      return await save();
    } catch (error) {
      if (!(error instanceof DayChanged)) throw error;
    }
}

/**
 * Changes a day. All writes go through here. The edit waits for others of the same date, runs on
 * the day as it was just read, and the result is saved and shown. It is shown as soon as no reload
 * can lose it, and undone if it fails. So `edit` may run several times: create new ids and times
 * before you call this. If `edit` returns the same day, nothing is saved. Callers that have waited
 * for something before pass the `account` from before that.
 */
export async function changeDay(
  date: DateKey,
  edit: DayEdit,
  account = accountGeneration(),
): Promise<DiaryDay> {
  const isSignedIn = () => accountGeneration() === account;
  const check = () => {
    if (!isSignedIn()) throw new Error(translate('errors.account_changed'));
  };
  check();
  const stored = storeDraft(date, edit);
  const isSafe = isNative ? pause(MOMENT) : noLongerThan(PATIENCE, stored);
  const shown = new ShownEdit(date, edit, isSafe, isSignedIn);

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
    const payload = writePayload(before, after, portableAssetUrl);
    return wholeDay(date, await ZvApi.saveDiaryDate(date, { ...payload, draft }));
  }

  return inTurn(date, async () => {
    if (!isNative) await shown.begun;
    try {
      const saved = await untilUnchanged(save);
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
