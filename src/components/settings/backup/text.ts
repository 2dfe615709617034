import { backupAge, nextBackupAt, type BackupSchedule } from '@/domain/backup-schedule';
import { translate } from '@/i18n';

const AGES = {
  min: 'settings_backup.full_backup.min_ago',
  hr: 'settings_backup.full_backup.hr_ago',
  days: 'settings_backup.full_backup.days_ago',
} as const;

/** "3 hr ago"; empty for a time that is none. */
export function formatBackupAge(time: string | null, now: Date): string {
  const age = backupAge(time, now);
  return age ? translate(AGES[age[0]], { n: age[1] }) : '';
}

/** "Sun, Mar 8, 3:00 AM"; empty without a schedule. */
export const nextBackupRun = (plan: BackupSchedule, now: Date, locale?: string): string =>
  nextBackupAt(plan, now)?.toLocaleString(locale, {
    weekday: 'short',
    month: 'short',
    day: 'numeric',
    hour: 'numeric',
    minute: '2-digit',
  }) ?? '';
