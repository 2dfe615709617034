import { navigateTo } from '@/app/navigation';
import { loadEntry } from '@/day';
import type { DateKey } from '@/domain/records';
import type { StatsMetric } from '@/domain/statistics-metrics';

/** The wellness screen reads from this key which day it has to show. */
const TARGET = 'zv:wellnessTargetDate';

export function openDay({ kind }: StatsMetric, date: DateKey): void {
  if (kind === 'wellness') {
    sessionStorage.setItem(TARGET, date);
    void navigateTo('/wellness');
  } else {
    void loadEntry(date);
    void navigateTo('/');
  }
}
