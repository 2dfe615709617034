import { get } from 'svelte/store';
import { accountGeneration } from '@/app/session';
import { ZvApi } from '@/data/api';
import type { DateKey, DiaryDay } from '@/domain/records';
import { writePayload } from '@/domain/day';
import { currentDate, currentEntry } from './state';

const turns = new Map<DateKey, Promise<unknown>>();

/** Work on one date runs one after the other, reads of it included. */
export function inTurn<Result>(date: DateKey, work: () => Promise<Result>): Promise<Result> {
  const run = (turns.get(date) ?? Promise.resolve()).then(work);
  const settled = run
    .catch(() => {})
    .then(() => {
      if (turns.get(date) === settled) turns.delete(date);
    });
  turns.set(date, settled);
  return run;
}

/**
 * The only way to write a day: queued per date, read fresh, edited, saved, shown. The edit shows at
 * once and is taken back when it fails, so it runs twice, on the day shown and on the day read:
 * make new ids and times before it.
 */
export function changeDay(date: DateKey, edit: (day: DiaryDay) => DiaryDay): Promise<DiaryDay> {
  const account = accountGeneration();
  const shown = () => accountGeneration() === account && get(currentDate) === date;
  return inTurn(date, async () => {
    const before = await ZvApi.getDiaryDate(date);
    if (accountGeneration() !== account) throw new Error('The account changed meanwhile.');
    const saved = await ZvApi.saveDiaryDate(date, writePayload(before, edit(before)));
    if (shown()) currentEntry.set(saved);
    return saved;
  });
}
