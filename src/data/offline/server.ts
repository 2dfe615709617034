import { get } from 'svelte/store';
import { request, ServerError } from '@/app/server/request';
import { translate } from '@/i18n';
import { pause } from '@/platform/pause';
import { changeOfflineState, offlineState } from './state';

export const needsConnection = (cause?: unknown) =>
  new ServerError(translate('errors.needs_connection'), { cause });

/**
 * In milliseconds. Nobody waits longer for a server that was away a moment ago, so that screens soon
 * show the copies. The request goes on: on a slow line its answer says that the server is there.
 */
const BRIEF = 3000;

async function listen<Answer>(request: Promise<Answer>): Promise<Answer> {
  try {
    const answer = await request;
    changeOfflineState({ online: true });
    return answer;
  } catch (error) {
    const { offline, reason } = error as ServerError;
    changeOfflineState({ online: !offline });
    throw offline && !reason ? needsConnection(error) : error;
  }
}

/** Sends a request to the server, and notes whether it answered. */
export const callOnline: typeof request = async (method, path, options) => {
  // The path contains a temporary id, so the server doesn't know the row yet.
  if (/\/-\d/.test(path)) throw needsConnection();
  const wasAway = method === 'GET' && !get(offlineState).online;
  const answer = listen(request<never>(method, path, options));
  if (!wasAway) return answer;
  const isLate = pause(BRIEF).then(() => {
    throw needsConnection();
  });
  return Promise.race([answer, isLate]);
};
