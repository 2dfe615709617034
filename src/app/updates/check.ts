import { get } from 'svelte/store';
import { APP_VERSION } from '@/app/diagnostics/version';
import { getServerUrl } from '@/app/runtime';
import { services } from '@/app/runtime/services';
import { request } from '@/app/server/request';
import { currentUser } from '@/app/session';
import { CHANNELS, releaseOf, type ReleaseInfo } from '@/domain/releases';
import { Rests } from '@/domain/too-many-requests';
import { now } from '@/platform/clock';
import { phoneRequest } from '@/platform/http';
import { isNative } from '@/platform/native';
import { getChannel, isCheckRecent, keepRelease, storedRelease } from './stored-state';

/** What a server tells its administrators about newer versions of itself. */
export interface ServerUpdateStatus {
  /** The server doesn't look for newer versions. */
  disabled?: boolean;
  available?: boolean;
  current?: string;
  /** Empty before the first release. */
  latest?: string;
  notes?: string;
  notes_url?: string;
  published_at?: string;
}

export const USER_AGENT = `Morvane-Zelvora/${APP_VERSION}`;
const PATIENCE = 20_000;

/** Without a list of releases there is nothing to check, so the app doesn't offer it. */
export const hasReleases = () => !!services.releases;
export const isAdmin = () => get(currentUser)?.role === 'admin';

interface CheckOptions {
  /** Asks even if the last answer is still recent. */
  force?: boolean;
}

const rests = new Rests(() => now().getTime());

async function askListing(): Promise<ReleaseInfo | null> {
  const { path, newest } = CHANNELS[getChannel()];
  const url = services.releases + path;
  const headers = { Accept: 'application/vnd.github+json', 'User-Agent': USER_AGENT };
  const { status, data } = await rests.ask(url, () => phoneRequest('GET', url, undefined, headers));
  // The repository has no release yet.
  if (status === 404) return null;
  if (status < 200 || status > 299) throw new Error(`The list of releases answered ${status}.`);
  const listed = newest(data);
  return listed ? releaseOf(listed) : null;
}

const releaseFrom = ({ latest, ...status }: ServerUpdateStatus): ReleaseInfo => ({
  version: latest!,
  name: latest!,
  notes: status.notes ?? '',
  notesUrl: status.notes_url ?? '',
  publishedAt: status.published_at ?? '',
  apkAsset: null,
});

/**
 * Asks a browser's server for newer versions of itself. Only administrators get an answer: for
 * everybody else this returns null.
 */
export async function askServer({
  force = false,
}: CheckOptions): Promise<ServerUpdateStatus | null> {
  if (isNative || !isAdmin()) return null;
  const channel = getChannel();
  const path = `/api/updates/server-status?channel=${channel}${force ? '&force=1' : ''}`;
  const status = await request<ServerUpdateStatus>('GET', path, { timeout: PATIENCE });
  if (status.latest && !status.disabled && channel === getChannel())
    keepRelease(releaseFrom(status));
  return status;
}

/** Does the same, and returns null also if there is no answer. */
export async function checkServerUpdate({
  force = false,
}: CheckOptions = {}): Promise<ServerUpdateStatus | null> {
  return askServer({ force }).catch((error: Error) => {
    console.warn('[updates] check failed:', error.message);
    return null;
  });
}

/** Asks the list of releases and stores the newest one. Returns null if there is none yet. */
export async function lookForRelease(): Promise<ReleaseInfo | null> {
  const channel = getChannel();
  const found = await askListing();
  if (channel !== getChannel()) return null;
  if (found) keepRelease(found);
  return found;
}

/** Looks for a newer release, unless the last answer is still recent. Never rejects. */
export async function checkForUpdate({
  force = false,
}: CheckOptions = {}): Promise<ReleaseInfo | null> {
  if (!force && isCheckRecent()) return storedRelease();
  if (!isNative) {
    const status = await checkServerUpdate({ force });
    return status?.latest && !status.disabled ? releaseFrom(status) : null;
  }
  if (!hasReleases()) return null;
  return lookForRelease().catch((error: Error) => {
    console.warn('[updates] check failed:', error.message);
    return null;
  });
}

/** Switches the update check of the server on or off. Returns whether that worked. */
export async function setServerUpdateCheck(enabled: boolean): Promise<boolean> {
  if (isNative && !getServerUrl()) return false;
  return request('PUT', '/api/updates/config', { body: { enabled } }).then(
    () => true,
    () => false,
  );
}
