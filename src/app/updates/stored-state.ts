import { getSetting, settings } from '@/app/settings';
import { APP_VERSION } from '@/app/diagnostics/version';
import { HOUR } from '@/domain/lengths-of-time';
import type { ReleaseInfo, UpdateChannel } from '@/domain/releases';
import { compareSemver } from '@/domain/versions';
import { deviceStorage } from '@/platform/browser-storage';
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

const read = (key: keyof typeof KEYS) => deviceStorage.read(KEYS[key]);
const write = (key: keyof typeof KEYS, value: string | null) =>
  deviceStorage.write(KEYS[key], value);

export const isUpdateAvailable = (release: ReleaseInfo | null): release is ReleaseInfo =>
  !!release?.version && compareSemver(release.version, APP_VERSION) === 1;

export const storedRelease = () => deviceStorage.readJson<ReleaseInfo>(KEYS.latest);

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
export function isCheckRecent(): boolean {
  const hours = Number(settings.updateCheckInterval.get());
  if (!(hours > 0)) return true;
  const at = getLastChecked();
  return !!at && now().getTime() - at.getTime() <= Math.max(1, hours) * HOUR;
}

/** Earlier versions called this channel "beta". */
export const getChannel = (): UpdateChannel =>
  ['dev', 'beta'].includes(read('channel') ?? '') ? 'dev' : 'stable';

/** Forgets the known release, because it belongs to the other channel. */
export function setChannel(channel: UpdateChannel): void {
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
    deviceStorage.read('zv_token') !== null;
  if (isOld) setAutoCheck(true);
}

const getSkippedVersion = () => read('skipped') ?? '';
export function dismissForVersion(version?: string): void {
  if (version) write('skipped', version);
  refreshUpdateAvailableStore();
}

export const wasNotified = (version: string) => read('notified') === version;
export const noteNotified = (version: string) => write('notified', version);
