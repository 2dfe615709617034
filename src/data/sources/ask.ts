import { get } from 'svelte/store';
import { getServerUrl } from '@/app/runtime';
import { request, ServerError } from '@/app/server/request';
import { envLocks } from '@/app/settings';
import { SaidError } from '@/domain/text-key';
import { Rests, type ServiceAnswer } from '@/domain/too-many-requests';
import { translate } from '@/i18n';
import { now } from '@/platform/clock';
import { phoneRequest } from '@/platform/http';
import { isNative } from '@/platform/native';

/** In milliseconds. Outside services answer more slowly than a server at home. */
const PATIENCE = 20_000;

/**
 * Asks an outside service. Returns null if it doesn't know what was asked for, and rejects without
 * an answer. A browser may not call such services, so its server does. Phones can be set to use the
 * server, too.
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

/**
 * Asks for a search. A search without results has an answer of its own, so "not found" means that
 * the address is wrong.
 */
export async function askSearch<Answer>(url: string): Promise<Answer> {
  const answer = await askService<Answer>(url);
  if (!answer) throw refusal(url, 404);
  return answer;
}

export function refusal(url: string, status: number) {
  const reason = translate('errors.host_answered', { host: new URL(url).host, status });
  return new ServerError(reason, { status, answer: { error: reason } });
}

const rests = new Rests(() => now().getTime());

/** Sends a request to a service without a server of ours in between. */
export const askDirectly = (
  url: string,
  send: () => Promise<ServiceAnswer>,
): Promise<ServiceAnswer> =>
  rests.ask(url, send).catch((cause: Error) => {
    if (!(cause instanceof SaidError)) throw new ServerError(cause.message, { cause });
    const { key: code, values } = cause.said;
    const answer = { error: cause.message, code, values };
    throw new ServerError(translate(code, values), { status: 429, answer, cause });
  });

async function askFromPhone<Answer>(url: string): Promise<Answer | null> {
  const { status, data } = await askDirectly(url, () =>
    phoneRequest('GET', url, undefined, {}, PATIENCE),
  );
  if (status === 404) return null;
  if (status < 200 || status > 299 || typeof data !== 'object') throw refusal(url, status);
  return data as Answer;
}

/** One page of a source's search results. */
export interface FoundPage<Item> {
  items: Item[];
  totalHits: number;
  page: number;
  hasMore: boolean;
}
