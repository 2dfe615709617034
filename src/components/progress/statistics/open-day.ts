import { navigateTo } from '@/app/navigation';
import { loadEntry } from '@/day';
import type { DateKey } from '@/domain/records';
import type { StatsMetric } from '@/domain/statistics-metrics';
import { tabStorage } from '@/platform/browser-storage';

/** The wellness screen reads from this key which day it has to show. */
const TARGET = 'zv:wellnessTargetDate';

export function openDayOfMetric({ kind }: StatsMetric, date: DateKey): void {
  if (kind === 'wellness') {
    tabStorage.write(TARGET, date);
    void navigateTo('/wellness');
  } else {
    void loadEntry(date);
    void navigateTo('/');
  }
}
