import { writable } from 'svelte/store';
import { localDateStr } from '@/domain/dates';
import type { DateKey, DiaryDay } from '@/domain/records';
import { now } from '@/platform/clock';

/** The date that the diary shows. */
export const currentDate = writable<DateKey>(localDateStr(now()));
/** That day, or null while nothing is loaded or after a failed load. */
export const currentEntry = writable<DiaryDay | null>(null);
