import { get } from 'svelte/store';
import { localDateStr } from '@/domain/dates';
import { now } from '@/platform/clock';
import { loadEntry } from './load';
import { currentDate } from './state';

let holders = 0;

/** While something is written to the day shown, the diary stays there. Answers how to let it go. */
export function holdDay(): () => void {
  holders += 1;
  return () => void (holders -= 1);
}

/** The diary goes on to today, unless its day is held. Either is read anew, behind what is there. */
export const returnToToday = () => loadEntry(holders ? get(currentDate) : localDateStr(now()));
