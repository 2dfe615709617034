import { get } from 'svelte/store';
import { getServerUrl } from '@/app/runtime';
import { request, ServerError } from '@/app/server/request';
import { envLocks } from '@/app/settings';
import { translate } from '@/i18n';
import { phoneRequest } from '@/platform/http';
import { isNative } from '@/platform/native';

/** They answer slower than a server at home. */
const PATIENCE = 20_000;

/**
 * What an outside service says; null when it knows nothing of what was asked. Rejects without an
 * answer: "not found" and "nobody there" are two things. A browser may not ask there itself, so its
 * server does; so it does for phones whose owner wants it.
 */
export async function askService<Answer>(
  url: string,
  { live = false } = {},
): Promise<Answer | null> {
  if (isNative && !(get(envLocks).off_local && getServerUrl())) return askFromPhone(url);
  const path = `/api/proxy?url=${encodeURIComponent(url)}${live ? '&live=1' : ''}`;
  try {
    return await request<Answer>('GET', path, { timeout: PATIENCE });
  } catch (error) {
    const { status, reason } = error as ServerError;
    if (status === 404) return null;
    throw status && !reason ? refusal(url, status) : error;
  }
}

/** The same for a search, which finds nothing in words of its own: "not found" is a wrong address. */
export async function askSearch<Answer>(url: string): Promise<Answer> {
  const answer = await askService<Answer>(url);
  if (!answer) throw refusal(url, 404);
  return answer;
}

function refusal(url: string, status: number) {
  const reason = translate('errors.host_answered', { host: new URL(url).host, status });
  return new ServerError(reason, { status, reason });
}

async function askFromPhone<Answer>(url: string): Promise<Answer | null> {
  const { status, data } = await phoneRequest('GET', url).catch((cause: Error) => {
    throw new ServerError(cause.message, { cause });
  });
  if (status === 404) return null;
  if (status < 200 || status > 299 || typeof data !== 'object') throw refusal(url, status);
  return data as Answer;
}

/** One page of what a source has found. */
export interface FoundPage<Item> {
  items: Item[];
  totalHits: number;
  page: number;
  hasMore: boolean;
}
