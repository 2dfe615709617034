import { get } from 'svelte/store';
import { localDateStr } from '@/domain/dates';
import { now } from '@/platform/clock';
import { loadEntry } from './load';
import { currentDate } from './state';

let holders = 0;

/** Keeps the diary on the day shown while something is written to it. Returns a function that ends this. */
export function holdDay(): () => void {
  holders += 1;
  return () => void (holders -= 1);
}

/** The diary goes on to today, unless its day is held. Either is read anew, behind what is there. */
export const returnToToday = () => loadEntry(holders ? get(currentDate) : localDateStr(now()));
