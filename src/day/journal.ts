import { get } from 'svelte/store';
import { settings } from '@/app/settings';
import { bodyStatChanges } from '@/domain/body-stats';
import { addNote, addWater, changeWater, removeWater, setBodyStats, setNote } from '@/domain/day';
import type { BodyStats, DateKey, DiaryDay, WaterLog } from '@/domain/records';
import { timeOfDayText } from '@/domain/time-of-day';
import { timeToText } from '@/domain/time-text';
import { nowIso } from '@/platform/clock';
import { newUuid } from '@/platform/random';
import { changeDay } from './change-day';
import { currentDate } from './state';

/*
 * Operations on everything in a day but its food. Without a date they change the day that the diary
 * shows.
 */

export const newWaterLog = (millilitres: number): WaterLog => ({
  uuid: newUuid(),
  amount: Math.round(millilitres),
  time: timeToText(timeOfDayText(nowIso()), settings.timeFormat.get()),
});

export async function addWaterLog(millilitres: number, when?: DateKey | null) {
  const log = newWaterLog(millilitres);
  await changeDay(when || get(currentDate), (day) => addWater(day, log));
}

export async function changeWaterLog(
  uuid: string,
  changes: Partial<Pick<WaterLog, 'amount' | 'time'>>,
  when?: DateKey | null,
) {
  await changeDay(when || get(currentDate), (day) => changeWater(day, uuid, changes));
}

export async function removeWaterLog(uuid: string, when?: DateKey | null) {
  await changeDay(when || get(currentDate), (day) => removeWater(day, uuid));
}

export async function saveDiaryNote(text: string, when?: DateKey | null) {
  await changeDay(when || get(currentDate), (day) => setNote(day, text));
}

/**
 * Like `saveDiaryNote`, for words that were typed before the day's note could be seen. It is kept. Words that
 * come later than they were `made` are left out if the note was changed since.
 */
export async function addToDiaryNote(text: string, earlier: string, date: DateKey, made?: string) {
  const isOver = ({ notes_updated_at }: DiaryDay) =>
    !!made && Date.parse(notes_updated_at ?? '') > Date.parse(made);
  await changeDay(date, (day) => (isOver(day) ? day : addNote(day, text, earlier)));
}

/**
 * Saves measurements as they were typed, in the person's units. Values that are missing stay as
 * they are.
 */
export async function saveBodyStats(typed: BodyStats, when?: DateKey | null) {
  const [weightUnit, lengthUnit] = [settings.weightUnit.get(), settings.lengthUnit.get()];
  await changeDay(when || get(currentDate), (day) =>
    setBodyStats(day, bodyStatChanges(day.body_stats, typed, weightUnit, lengthUnit)),
  );
}
