import { portableAssetUrl } from '@/app/runtime';
import { ZvApi } from '@/data/api';
import { afterAll, DayChanged, wholeDay, writePayload } from '@/domain/day';
import type { DiaryDay } from '@/domain/records';
import { pause } from '@/platform/pause';
import { serverNowIso } from '@/platform/server-clock';
import { inTurn, readDay } from './read-day';
import { tellSaved } from './saved';
import { ShownEdit } from './shown-edit';
import type { DayChange } from './state';

/**
 * In milliseconds. An edit is shown only when the database has stored it, so that an app killed in that
 * moment loses nothing that was visible. A busy database delays it no longer than this.
 */
const MOMENT = 100;

/** A phone reads the day from its own database, edits it, writes it, and then shows it. */
export async function changeOnPhone({ date, edit, isSignedIn, check }: DayChange) {
  const at = serverNowIso();
  const shown = new ShownEdit(date, edit, pause(MOMENT), isSignedIn);

  async function save(): Promise<DiaryDay> {
    const before = await readDay(date);
    check();
    const after = shown.applyTo(before);
    if (after === before) return before;
    const payload = writePayload(before, after, afterAll(before, at), portableAssetUrl);
    return wholeDay(date, await ZvApi.saveDiaryDate(date, payload));
  }

  return inTurn(date, async () => {
    try {
      const saved = await untilUnchanged(save);
      shown.finish(saved);
      if (isSignedIn()) tellSaved(saved);
      return saved;
    } catch (error) {
      shown.undo();
      throw error;
    }
  });
}

/** Starts again as long as a sync has changed the day between reading and saving it. */
async function untilUnchanged<Saved>(save: () => Promise<Saved>): Promise<Saved> {
  for (;;)
    try {
      return await save();
    } catch (error) {
      if (!(error instanceof DayChanged)) throw error;
    }
}
