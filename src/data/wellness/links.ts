import { get, writable, type Readable } from 'svelte/store';
import { showError } from '@/app/notices';
import { isNative } from '@/app/runtime';
import { explain } from '@/app/server/explain';
import { onAccountChange, sameSession } from '@/app/session';
import {
  beginAccess,
  endAccess,
  getWatchStatus,
  saveCredentials,
  type Credentials,
  type ProviderStatus,
} from '@/data/api/wellness';
import type { ReadingSource } from '@/domain/readings';
import { translate } from '@/i18n';
import { openBrowser } from '@/platform/browser';
import { pause } from '@/platform/pause';
import { WATCH_PROVIDERS } from './watch-providers';

export type LinkAction = 'connecting' | 'syncing' | 'disconnecting';

export interface Link {
  /** Null until the server has answered, or has failed to. */
  status: ProviderStatus | null;
  /** Whether only the link through the provider's older interface exists. */
  isOlder: boolean;
  doing: readonly LinkAction[];
}
export type Links = Readonly<Record<ReadingSource, Link>>;

const sources = Object.keys(WATCH_PROVIDERS) as ReadingSource[];
const NONE: Link = { status: null, isOlder: false, doing: [] };
const nothing: Links = { fitbit: NONE, garmin: NONE, withings: NONE };

const state = writable(nothing);
onAccountChange(() => state.set(nothing));

/** The state of the link with each provider, and what is being done with it. */
export const links: Readable<Links> = state;

const change = (source: ReadingSource, changes: Partial<Link>) =>
  state.update((all) => ({ ...all, [source]: { ...all[source], ...changes } }));

export const isConnected = ({ status, isOlder }: Link) => !!status?.connected || isOlder;

/** Asks the server for the state of a link. Without an answer the last one stays. */
export async function readStatus(source: ReadingSource): Promise<Link> {
  const { path, olderPath } = WATCH_PROVIDERS[source];
  const isOurs = sameSession();
  const [status, older] = await Promise.all([
    getWatchStatus(path).catch(() => null),
    olderPath && getWatchStatus(olderPath).catch(() => null),
  ]);
  if (isOurs())
    change(source, {
      status: status ?? get(state)[source].status ?? { connected: false },
      isOlder: !!older?.connected && !status?.connected,
    });
  return get(state)[source];
}
export const readStatuses = () => Promise.all(sources.map(readStatus));

/** Saves credentials, then reads the state of the link again. Only the first of these can fail. */
export async function configureWatch(
  source: ReadingSource,
  credentials: Credentials,
): Promise<void> {
  await saveCredentials(WATCH_PROVIDERS[source].path, credentials);
  change(source, { status: null });
  await readStatus(source);
}

/** Marks a link as busy while some work goes on. A second tap meanwhile does nothing. */
export async function runAction<Result>(
  source: ReadingSource,
  action: LinkAction,
  work: () => Promise<Result>,
): Promise<Result | undefined> {
  const { doing } = get(state)[source];
  if (doing.includes(action)) return undefined;
  change(source, { doing: [...doing, action] });
  try {
    return await work();
  } finally {
    endAction(source, action);
  }
}
export const endAction = (source: ReadingSource, action: LinkAction) =>
  change(source, { doing: get(state)[source].doing.filter((one) => one !== action) });

/** In milliseconds. Longer than a browser takes to leave the page. */
const LEAVING = 10_000;

/**
 * Opens the provider's page that asks for access, or shows why that isn't possible. `followLinks`
 * notices the result.
 */
export async function connectWatch(source: ReadingSource): Promise<void> {
  const lead = async () => {
    const { path, enabled } = WATCH_PROVIDERS[source];
    const { url } = await beginAccess(path, isNative);
    // Screens leave out what comes from a source that is switched off.
    enabled.set(true);
    if (isNative) return openBrowser(url);
    location.assign(url);
    return pause(LEAVING);
  };
  await runAction(source, 'connecting', lead).catch((error) =>
    showError(explain(error) || translate(`settings_wellness.${source}.auth_start_failed`)),
  );
}

/** Rejects unless the server confirms it. */
export async function disconnectWatch(source: ReadingSource): Promise<void> {
  await runAction(source, 'disconnecting', async () => {
    const { path, olderPath, name } = WATCH_PROVIDERS[source];
    const ends = await Promise.allSettled([path, olderPath ?? []].flat().map(endAccess));
    const failure = ends.find((one) => one.status === 'rejected');
    if (!failure) change(source, { status: null, isOlder: false });
    if (!isConnected(await readStatus(source))) return;
    throw failure?.reason ?? new Error(translate('wellness_sync.still_connected', { name }));
  });
}
