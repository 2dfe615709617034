import { get } from 'svelte/store';
import { request, ServerError } from '@/app/server/request';
import { translate } from '@/i18n';
import { changeState, offlineState } from './state';

export const needsConnection = (cause?: unknown) =>
  new ServerError(translate('errors.needs_connection'), { cause });

/** What was away a moment ago may still be: nobody waits long to see what is here. */
const BRIEF = 3000;

/** Asks the server, and notes whether it was there. */
export const callOnline: typeof request = async (method, path, options) => {
  // A row that the server has yet to hear of.
  if (/\/-\d/.test(path)) throw needsConnection();
  const patience = method === 'GET' && !get(offlineState).online && { timeout: BRIEF };
  try {
    const answer = await request<never>(method, path, { ...options, ...patience });
    changeState({ online: true });
    return answer;
  } catch (error) {
    const { offline, reason } = error as ServerError;
    changeState({ online: !offline });
    throw offline && !reason ? needsConnection(error) : error;
  }
};
