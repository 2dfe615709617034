import { getSetting, settings } from '@/app/settings';
import { APP_VERSION } from '@/app/diagnostics/version';
import type { Channel, ReleaseInfo } from '@/domain/releases';
import { compareSemver } from '@/domain/versions';
import { now, nowIso } from '@/platform/clock';
import { checksAreOff, updateAvailable } from '.';

/* What this device has stored about newer versions. It belongs to the device, whoever uses it. */

const KEYS = {
  checkedAt: 'hv_updates_last_check',
  latest: 'hv_updates_latest',
  skipped: 'hv_updates_skip_version',
  channel: 'hv_updates_channel',
  auto: 'hv_updates_auto_check',
  noticeSeen: 'hv_updates_off_notice_seen',
  notified: 'zv_updates_notified_version',
};

/** Returns undefined if the storage can't be read. */
function read(key: keyof typeof KEYS): string | null | undefined {
  try {
    return localStorage.getItem(KEYS[key]);
  } catch {
    return undefined;
  }
}
function write(key: keyof typeof KEYS, value: string | null): void {
  try {
    if (value === null) localStorage.removeItem(KEYS[key]);
    else localStorage.setItem(KEYS[key], value);
  } catch {
    // If the storage is full, the value isn't stored.
  }
}

export const isUpdateAvailable = (release: ReleaseInfo | null): release is ReleaseInfo =>
  !!release?.version && compareSemver(release.version, APP_VERSION) === 1;

export function storedRelease(): ReleaseInfo | null {
  try {
    return JSON.parse(read('latest') ?? 'null') as ReleaseInfo | null;
  } catch {
    return null;
  }
}

export function refreshUpdateAvailableStore(): void {
  const latest = storedRelease();
  const available = isUpdateAvailable(latest) && latest.version !== getSkippedVersion();
  updateAvailable.set({ available, latest: available ? latest : null });
}

export function keepRelease(release: ReleaseInfo): void {
  write('checkedAt', nowIso());
  write('latest', JSON.stringify(release));
  refreshUpdateAvailableStore();
}

export function getLastChecked(): Date | null {
  const at = new Date(read('checkedAt') ?? '');
  return Number.isNaN(at.getTime()) ? null : at;
}

/**
 * Whether the last answer is still recent. If no interval is set it always is, because then nobody
 * checks without being asked.
 */
export function isFresh(): boolean {
  const hours = Number(settings.updateCheckInterval.get());
  if (!(hours > 0)) return true;
  const at = getLastChecked();
  return !!at && now().getTime() - at.getTime() <= Math.max(1, hours) * 3_600_000;
}

/** Earlier versions called this channel "beta". */
export const getChannel = (): Channel =>
  ['dev', 'beta'].includes(read('channel') ?? '') ? 'dev' : 'stable';

/** Forgets the known release, because it belongs to the other channel. */
export function setChannel(channel: Channel): void {
  write('channel', channel);
  write('latest', null);
  write('checkedAt', null);
  refreshUpdateAvailableStore();
}

export const getAutoCheck = () => read('auto') === '1';
const autoCheckAnswered = () => read('auto') !== null;
export const setAutoCheck = (on: boolean) => write('auto', on ? '1' : '0');

export function showOffNotice(): void {
  checksAreOff.set(!getAutoCheck() && autoCheckAnswered() && read('noticeSeen') === null);
}
export function noteOffNoticeSeen(): void {
  write('noticeSeen', '1');
  checksAreOff.set(false);
}

/** Update checks stay on for people who had the app before it asked about them. */
export function migrateAutoCheck(): void {
  if (autoCheckAnswered()) return;
  const isOld =
    getSetting('setupComplete') === true ||
    read('channel') ||
    read('latest') ||
    localStorage.getItem('zv_token') !== null;
  if (isOld) setAutoCheck(true);
}

const getSkippedVersion = () => read('skipped') ?? '';
export function dismissForVersion(version?: string): void {
  if (version) write('skipped', version);
  refreshUpdateAvailableStore();
}

export const wasNotified = (version: string) => read('notified') === version;
export const noteNotified = (version: string) => write('notified', version);
