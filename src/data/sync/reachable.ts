import { getServerUrl } from '@/app/runtime';
import { request, type ServerError } from '@/app/server/request';
import { networkStatus } from '@/platform/network';
import { nowIso } from '@/platform/clock';
import { changeSyncState, type ConnectionIssue } from './state';

/** In milliseconds. For so long a server that didn't answer counts as away. */
const AWAY_FOR = 15_000;
/**
 * In milliseconds. An open app syncs every 30 s, so as long as the server answers, no sync has to
 * check first.
 */
const REACHABLE_FOR = 45_000;

let answeredAt = -Infinity;
let failedAt = -Infinity;
let asking: Promise<boolean> | undefined;

const isWithin = (time: number, at: number) => performance.now() - at < time;

/** Whether the server can be reached. */
export async function checkOnline(force = false, showBanner = false): Promise<boolean> {
  if (force) return ask(showBanner);
  if (isWithin(AWAY_FOR, failedAt)) return false;
  if (isWithin(REACHABLE_FOR, answeredAt)) return true;
  return (asking ??= ask(showBanner).finally(() => (asking = undefined)));
}

async function ask(showBanner: boolean): Promise<boolean> {
  try {
    await request('GET', '/api/health', { timeout: 3000 });
  } catch (error) {
    await noteUnreachable(error as ServerError, showBanner);
    return false;
  }
  noteAnswer();
  return true;
}

export function noteAnswer(): void {
  failedAt = -Infinity;
  answeredAt = performance.now();
  changeSyncState({ online: true, connectionIssue: null, showErrorBanner: false });
}

/** Notes that the server can't be reached, and why as far as the phone can tell. */
export async function noteUnreachable(
  error: ServerError,
  showBanner: boolean,
): Promise<ConnectionIssue> {
  answeredAt = -Infinity;
  failedAt = performance.now();
  const { connected, connectionType } = await readNetwork();
  const status = error.status ?? null;
  const issue: ConnectionIssue = {
    kind: !connected ? 'no_network' : status ? 'server_error' : 'server_unreachable',
    host: hostOf(getServerUrl()),
    connectionType,
    status,
    detail: status ? null : error.message,
    at: nowIso(),
  };
  console.warn(`[sync] ${issue.host} is out of reach (${connectionType}):`, error.message);
  changeSyncState({
    online: false,
    connectionIssue: issue,
    ...(showBanner && { showErrorBanner: true }),
  });
  return issue;
}

async function readNetwork() {
  const none = { connected: false, connectionType: 'none' };
  if (!navigator.onLine) return none;
  const status = await networkStatus().catch(() => null);
  if (!status) return { connected: true, connectionType: 'unknown' };
  return status.connectionType === 'none' ? none : status;
}

function hostOf(url: string | null): string {
  try {
    return new URL(url!).hostname;
  } catch {
    return url || 'server';
  }
}
