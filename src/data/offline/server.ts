import { request, ServerError } from '@/app/server/request';
import { changeState } from './state';

/** Proxies answer for a server that is away; what it says itself has a reason. */
const PROXY = [502, 503, 504];

/** Nothing was refused: the server was not there to do it. */
export const isNetworkError = (error: unknown): boolean =>
  error instanceof ServerError &&
  (error.offline || (PROXY.includes(error.status!) && !error.reason));

export const needsConnection = (cause?: unknown) =>
  new ServerError('This needs a connection.', { cause });

/** Asks the server, and notes whether it was there. */
export const callOnline: typeof request = async (method, path, options) => {
  // A row that the server has yet to hear of.
  if (/\/-\d/.test(path)) throw needsConnection();
  try {
    const answer = await request<never>(method, path, options);
    changeState({ online: true });
    return answer;
  } catch (error) {
    changeState({ online: !isNetworkError(error) });
    throw (error as ServerError).offline ? needsConnection(error) : error;
  }
};
