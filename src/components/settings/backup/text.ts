import { get } from 'svelte/store';
import { backupAge, nextBackupAt, type BackupSchedule } from '@/domain/backup-schedule';
import { dateWords, translate } from '@/i18n';

const AGES = {
  min: 'settings_backup.full_backup.min_ago',
  hr: 'settings_backup.full_backup.hr_ago',
  days: 'settings_backup.full_backup.days_ago',
} as const;

/** Returns a text such as "3 hr ago", or the empty text if there is no time. */
export function formatBackupAge(time: string | null, now: Date): string {
  const age = backupAge(time, now);
  return age ? translate(AGES[age[0]], { n: age[1] }) : '';
}

/** Returns a text such as "Sun, Mar 8, 3:00 AM", or the empty text if no backup is planned. */
export function nextBackupRun(plan: BackupSchedule, now: Date): string {
  const next = nextBackupAt(plan, now);
  if (!next) return '';
  return get(dateWords)(next, {
    weekday: 'short',
    month: 'short',
    day: 'numeric',
    hour: 'numeric',
    minute: '2-digit',
  });
}
