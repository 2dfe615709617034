/*
 * Makes automatic backups while the app is open on a phone that works alone. Timers and the return
 * to the foreground lead to the same check, which asks the plan whether a backup is due. The
 * outcome is written to the settings from which the plan is derived, so the next check already
 * takes it into account.
 */
import { derived, get, type Readable } from 'svelte/store';
import { getWay } from '@/app/runtime';
import { explain } from '@/app/server/explain';
import { settings } from '@/app/settings';
import { isBackupDue, retentionOf, type BackupSchedule } from '@/domain/backup-schedule';
import { MINUTE, SECOND } from '@/domain/lengths-of-time';
import { now, nowIso } from '@/platform/clock';
import { makeLocalBackup, pruneLocalBackups } from './folder';

const { localBackupSchedule, localBackupTime, localBackupRetention } = settings;
const { localBackupLastRun, localBackupLastError } = settings;

/** When this phone makes its automatic backups, and how the last one went. */
export const localBackupPlan: Readable<BackupSchedule> = derived(
  [
    localBackupSchedule,
    localBackupTime,
    localBackupRetention,
    localBackupLastRun,
    localBackupLastError,
  ],
  ([schedule, time, retention, lastAutoRun, lastAutoError]) => ({
    schedule: schedule || 'off',
    time: time || '03:00',
    retention: retentionOf(retention),
    lastAutoRun: lastAutoRun || null,
    lastAutoError: lastAutoError || null,
    envLocked: false,
  }),
);

/**
 * The check reads this and `backUp` sets it with no await in between, so two checks that come
 * close together can't both start a backup.
 */
let running = false;

/**
 * Doesn't reject when a backup fails: the message goes into the settings, and the time of the last
 * run stays that of the last success.
 */
async function backUp(): Promise<void> {
  running = true;
  try {
    const name = await makeLocalBackup({ auto: true });
    // Pruning comes after the new backup is complete. The new one counts towards the retention,
    // and a failed backup costs no older one.
    await pruneLocalBackups(get(localBackupPlan).retention);
    localBackupLastRun.set(nowIso());
    localBackupLastError.set('');
    console.log(`[local-backup] auto-backup saved: ${name}`);
  } catch (error) {
    const message = explain(error) || String(error);
    localBackupLastError.set(message);
    console.warn(`[local-backup] auto-backup failed: ${message}`);
  } finally {
    running = false;
  }
}

/** Makes a backup if one is due. */
export async function checkLocalBackupDue(): Promise<void> {
  // The timers are never stopped, so each check asks again whether the phone still works alone.
  if (running || getWay() !== 'phone alone') return;
  if (isBackupDue(get(localBackupPlan), now())) await backUp();
}

let started = false;

/** A phone can't start an app for this, so the app checks regularly while it is open. */
export function startLocalBackupScheduler(): void {
  // `started` stays false on a phone with a server, so a later call can still start the checks.
  // Once set, it keeps a second call from doubling the timers and the listener.
  if (started || getWay() !== 'phone alone') return;
  started = true;
  const check = () => void checkLocalBackupDue();
  setTimeout(check, 5 * SECOND);
  setInterval(check, 5 * MINUTE);
  document.addEventListener('visibilitychange', () => {
    if (!document.hidden) setTimeout(check, SECOND);
  });
}
