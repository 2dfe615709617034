import { DAY, HOUR, MINUTE } from './lengths-of-time';
import { joinTime } from './time-text';

export type BackupRhythm = 'off' | 'daily' | 'weekly' | 'monthly';

/** When backups are made automatically, for phones and servers alike. */
export interface BackupSchedule {
  schedule: BackupRhythm;
  /** The time of day from which a backup is made. */
  time: string;
  /** How many backups are kept. */
  retention: number;
  lastAutoRun: string | null;
  lastAutoError: string | null;
  /** Whether the server's environment variables fix the first three fields. */
  envLocked: boolean;
}

/**
 * How old the last backup must be. A little less than a day, a week or a month, so that somebody who
 * opens the app slightly earlier than the last time still gets one.
 */
const YOUNGEST: Record<string, number> = { daily: 22 * HOUR, weekly: 6.5 * DAY, monthly: 28 * DAY };
const DAYS: Record<string, number> = { weekly: 7, monthly: 28 };

export const isRhythm = (value: unknown): value is BackupRhythm =>
  value === 'off' || Object.hasOwn(YOUNGEST, String(value));

/** Turns "7:05" into "07:05". Returns null if it isn't a time of day. */
export function usableTime(text: string): string | null {
  const [, hour, minute] = /^(\d{1,2}):(\d{2})$/.exec(text.trim()) ?? [];
  return Number(hour) < 24 && Number(minute) < 60 ? joinTime(Number(hour), Number(minute)) : null;
}

/** Returns a typed number from 1 to 99, or null for anything else. */
export function usableRetention(typed: unknown): number | null {
  const count = parseInt(String(typed), 10);
  return count >= 1 && count <= 99 ? count : null;
}

/** Returns how many automatic backups to keep. It is never 0, whatever is stored. */
export const retentionOf = (stored: unknown): number =>
  Math.min(99, Math.max(1, parseInt(String(stored), 10) || 7));

/** Returns a time of day, some days from today, in the local time zone. */
function timeOn(now: Date, time: string, days: number): Date {
  const [hour, minute] = time.split(':').map(Number);
  return new Date(now.getFullYear(), now.getMonth(), now.getDate() + days, hour, minute);
}

/**
 * Whether a backup is due: there was none yet, or the last one is old enough and the time of day
 * has passed since then. Nobody has to be there at that time.
 */
export function isBackupDue(
  { schedule, time, lastAutoRun }: Pick<BackupSchedule, 'schedule' | 'time' | 'lastAutoRun'>,
  now: Date,
): boolean {
  const youngest = YOUNGEST[schedule];
  const at = usableTime(time || '03:00');
  if (!youngest || !at) return false;
  const last = Date.parse(lastAutoRun ?? '');
  // If somebody has set the clock back, the last backup is in the future and must not delay the next one.
  if (Number.isNaN(last) || last > now.getTime()) return true;
  const today = timeOn(now, at, 0);
  const passed = today <= now ? today : timeOn(now, at, -1);
  return passed.getTime() > last && now.getTime() - last >= youngest;
}

/** Returns when the next backup is expected, or null if none is planned. */
export function nextBackupAt(
  plan: Pick<BackupSchedule, 'schedule' | 'time' | 'lastAutoRun'> | null,
  now: Date,
): Date | null {
  if (!plan || plan.schedule === 'off') return null;
  const last = Date.parse(plan.lastAutoRun ?? '');
  const pause = ((DAYS[plan.schedule] ?? 1) - 0.5) * DAY;
  const earliest = last <= now.getTime() ? last + pause : 0;
  let days = 0;
  const candidate = () => timeOn(now, plan.time, days);
  while (candidate() <= now || candidate().getTime() < earliest) days++;
  return candidate();
}

export type BackupAge = [unit: 'min' | 'hr' | 'days', count: number];

/** Returns how long ago a backup was made, or null if there is none, or its time is in the future. */
export function backupAge(time: string | null | undefined, now: Date): BackupAge | null {
  const age = now.getTime() - Date.parse(time ?? '');
  if (!(age >= 0)) return null;
  if (age < HOUR) return ['min', Math.max(1, Math.round(age / MINUTE))];
  if (age < 36 * HOUR) return ['hr', Math.round(age / HOUR)];
  return ['days', Math.round(age / DAY)];
}
