import { accountGeneration } from '@/app/session';
import { portableAssetUrl } from '@/app/runtime';
import { ZvApi } from '@/data/api';
import { crossOut, DayUnread, writeDown } from '@/data/offline';
import { DayChanged, wholeDay, writePayload } from '@/domain/day';
import { oneByOne } from '@/domain/one-by-one';
import type { DateKey, DiaryDay } from '@/domain/records';
import { translate } from '@/i18n';
import { isNative } from '@/platform/native';
import { tellSaved } from './saved';
import { expectedDay, lastKnown, showDay, showEdit, type DayEdit, type WaitingEdit } from './state';

const turns = new Map<DateKey, ReturnType<typeof oneByOne>>();

/** Work on one date runs one after the other, reads of it included. */
export function inTurn<Result>(date: DateKey, work: () => Promise<Result>): Promise<Result> {
  const line = turns.get(date) ?? oneByOne();
  turns.set(date, line);
  return line(work);
}

export const readDay = async (date: DateKey) => wholeDay(date, await ZvApi.getDiaryDate(date));

const READ_FOR = 60_000;
const ahead = new Map<DateKey, Promise<DiaryDay>>();

/** Reads a day for an edit that is about to come, so that this one waits only for its own answer. */
export function readAhead(date: DateKey): void {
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

/** Milliseconds that an edit waits for a slow server, or for a browser's storage that hangs. */
const PATIENCE = 1000;
/**
 * On a phone an edit shows when the database has it, so that an app killed in that moment loses nothing that was
 * seen. This is how long a busy database may delay it.
 */
const MOMENT = 100;

const later = <Value>(milliseconds: number, value: Value) =>
  new Promise<Value>((resolve) => setTimeout(resolve, milliseconds, value));

/** The day as it is now. For a slow server the last one known will do: it merges what that one lacks. */
function dayToEdit(date: DateKey): Promise<DiaryDay> {
  const fresh = (takeAhead(date) ?? readDay(date)).catch((error) => {
    if (error instanceof DayUnread) return wholeDay(date, error.written);
    throw error;
  });
  const last = isNative ? null : lastKnown(date);
  if (!last) return fresh;
  return Promise.race([fresh, later(PATIENCE, last)]);
}

/**
 * A browser may be closed while it still asks its server for the day: what shows is written down before
 * that. Where it can't be, the edit goes on without.
 */
async function keepEdit(date: DateKey, edit: DayEdit): Promise<number | undefined> {
  if (isNative) return undefined;
  try {
    const before = expectedDay(date);
    const after = edit(before);
    if (after === before) return undefined;
    return await writeDown(date, writePayload(before, after, portableAssetUrl), before);
  } catch {
    return undefined;
  }
}

/**
 * The only way to write a day: queued per date, read fresh, edited, saved, shown. The edit shows as
 * soon as no reload can lose it, and is taken back when it fails. So it runs on the day shown, maybe
 * several times, and then a last time on the day as it was read: make new ids and times before it. One
 * that answers the day that it was given saves nothing.
 *
 * Who waited for something before it names the account from before that.
 */
export async function changeDay(
  date: DateKey,
  edit: DayEdit,
  account = accountGeneration(),
): Promise<DiaryDay> {
  const check = () => {
    if (accountGeneration() !== account) throw new Error(translate('errors.account_changed'));
  };
  check();
  const keeping = keepEdit(date, edit);
  let waiting: WaitingEdit | undefined;
  let isOver = false;
  const kept = isNative
    ? later(MOMENT, undefined)
    : Promise.race([keeping, later(PATIENCE, undefined)]);
  const showing = kept.then(() => {
    if (!isOver && accountGeneration() === account) waiting = showEdit(date, edit);
  });
  let before: DiaryDay | undefined;
  async function attempt(): Promise<DiaryDay> {
    before = await dayToEdit(date);
    check();
    const after = edit(before);
    if (!isNative) showDay(after, waiting);
    const written_at = await keeping;
    if (after === before) {
      if (written_at) await crossOut(written_at);
      return before;
    }
    const payload = { ...writePayload(before, after, portableAssetUrl), written_at };
    return wholeDay(date, await ZvApi.saveDiaryDate(date, payload));
  }
  return inTurn(date, async () => {
    if (!isNative) await showing;
    try {
      let saved: DiaryDay | undefined;
      while (!saved)
        saved = await attempt().catch((error) => {
          if (!(error instanceof DayChanged)) throw error;
          return undefined;
        });
      isOver = true;
      if (accountGeneration() === account) {
        showDay(saved, waiting);
        tellSaved(saved);
      }
      return saved;
    } catch (error) {
      isOver = true;
      // The edit is taken back only while its person is still here.
      if (accountGeneration() === account) {
        showDay(before, waiting);
        const written_at = await keeping;
        if (written_at) await crossOut(written_at);
      }
      throw error;
    }
  });
}
