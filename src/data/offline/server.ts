import { get } from 'svelte/store';
import { EMPTY_PULL } from '@/app/server/empty-pull';
import { request, ServerError } from '@/app/server/request';
import { translate } from '@/i18n';
import { changeOfflineState, offlineState } from './state';

export const needsConnection = (cause?: unknown) =>
  new ServerError(translate('errors.needs_connection'), { cause });

/** Whether the server refuses a change for good. One that fails, as with a full disk, may take it later. */
export const isRefusal = (error: ServerError) => !error.offline && error.status! < 500;

/**
 * In milliseconds. A server that was away a moment ago gets less time, so that screens soon show
 * the copies.
 */
const BRIEF = 3000;

let looking: Promise<unknown> | undefined;

/** On a slow line the server needs longer than that, and would count as away for good. */
function lookForServer(): void {
  looking ??= request('GET', EMPTY_PULL)
    .then(
      () => changeOfflineState({ online: true }),
      () => {},
    )
    .finally(() => (looking = undefined));
}

/** Sends a request to the server, and notes whether it answered. */
export const callOnline: typeof request = async (method, path, options) => {
  // The path contains a temporary id, so the server doesn't know the row yet.
  if (/\/-\d/.test(path)) throw needsConnection();
  const patience = method === 'GET' && !get(offlineState).online && { timeout: BRIEF };
  try {
    const answer = await request<never>(method, path, { ...options, ...patience });
    changeOfflineState({ online: true });
    return answer;
  } catch (error) {
    const { offline, reason } = error as ServerError;
    changeOfflineState({ online: !offline });
    if (offline && patience) lookForServer();
    throw offline && !reason ? needsConnection(error) : error;
  }
};
