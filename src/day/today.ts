import { get } from 'svelte/store';
import { localDateStr } from '@/domain/dates';
import { now } from '@/platform/clock';
import { loadEntry } from './load';
import { currentDate } from './state';

let holders = 0;

/**
 * Keeps the diary on its date at midnight while something is being logged there. Returns a function
 * that ends this.
 */
export function keepDiaryDate(): () => void {
  holders += 1;
  return () => void (holders -= 1);
}

/**
 * Moves the diary on to today, unless `keepDiaryDate` keeps it on its date. The day is read again in both
 * cases.
 */
export const returnToToday = () => loadEntry(holders ? get(currentDate) : localDateStr(now()));
