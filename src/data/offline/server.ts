import { get } from 'svelte/store';
import { request, ServerError } from '@/app/server/request';
import { changeState, offlineState } from './state';

/** Proxies answer for a server that is away; what it says itself has a reason. */
const PROXY = [502, 503, 504];

/** Nothing was refused: the server was not there to do it. */
export const isNetworkError = (error: unknown): boolean =>
  error instanceof ServerError &&
  (error.offline || (PROXY.includes(error.status!) && !error.reason));

/** The server was there, and would not have it. */
export const isRefusal = (error: unknown): error is ServerError =>
  error instanceof ServerError && !isNetworkError(error);

export const needsConnection = (cause?: unknown) =>
  new ServerError('This needs a connection.', { cause });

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
    changeState({ online: !isNetworkError(error) });
    throw (error as ServerError).offline ? needsConnection(error) : error;
  }
};
