import { SECOND } from '@/domain/lengths-of-time';
import { pause } from '@/platform/pause';
import { newUuid } from '@/platform/random';
import type { ServerError } from './request';

/** The ids of requests that are still unanswered. The server knows them again by these. */
const unanswered = new Map<string, string>();

/** How long a request waits before it is sent again, in milliseconds. */
const AGAIN = [0, 2 * SECOND];

const partOf = ([name, value]: [string, FormDataEntryValue]) =>
  value instanceof File ? [name, value.name, value.size, value.lastModified] : [name, value];
const readable = (sent: unknown) => (sent instanceof FormData ? [...sent].map(partOf) : sent);

/**
 * Sends a request that must not be done twice, nor be refused because it is done. If its answer gets
 * lost, it is sent again, now and when the person tries again, and gets that answer. `asked` tells it
 * from all others.
 */
export async function sendOnce<Answer>(
  asked: unknown[],
  send: (headers: Record<string, string>) => Promise<Answer>,
): Promise<Answer> {
  const request = JSON.stringify(asked.map(readable));
  const id = unanswered.get(request) ?? newUuid();
  unanswered.set(request, id);
  const attempt = async ([wait, ...more]: number[]): Promise<Answer> => {
    try {
      return await send({ 'X-Request-ID': id });
    } catch (error) {
      // Only a broken connection is a `TypeError`.
      if (wait === undefined || !((error as Error).cause instanceof TypeError)) throw error;
      await pause(wait);
      return attempt(more);
    }
  };
  const forget = () => unanswered.delete(request);
  return attempt(AGAIN).then(
    (answer) => {
      forget();
      return answer;
    },
    (error: ServerError) => {
      if (!error.offline) forget();
      throw error;
    },
  );
}
