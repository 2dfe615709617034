import { navigateTo } from '@/app/navigation';
import { loadEntry } from '@/day';
import type { DateKey } from '@/domain/records';
import type { StatsMetric } from '@/domain/statistics-metrics';

/** Where the wellness screen finds the day that it is to open. */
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
