import { getServerUrl, isNative } from '@/app/runtime';
import { request, wordsOf, type ServerError } from '@/app/server/request';
import { MINUTE } from '@/domain/lengths-of-time';
import { translate } from '@/i18n';
import { ZvApi } from './index';

/** A model may take minutes to answer, so the request waits that long. */
const PATIENCE = 10 * MINUTE;

interface ChatRequest {
  systemPrompt: string;
  messages: unknown[];
  tools?: object[];
}
interface Answer {
  text?: string;
  isCut?: boolean;
  /** Calls that have to be answered first, each by a message with the role "tool". */
  toolCalls?: { id: string; name: string; args?: Record<string, unknown> }[];
  /** Sent back unchanged, before the results of the calls. */
  assistantMessage?: unknown;
}

export async function chatViaServer(body: ChatRequest, signal?: AbortSignal): Promise<Answer> {
  let answer: Answer;
  try {
    answer = await request('POST', '/api/ai/chat', { body, timeout: PATIENCE, signal });
  } catch (error) {
    const { status, reason } = error as ServerError;
    if (status === 401) throw new Error(translate('errors.ai_not_signed_in'), { cause: error });
    throw status && !reason
      ? new Error(translate('errors.ai_status', { status }), { cause: error })
      : error;
  }
  // If the model takes long, its answer has begun before anybody knows whether it will fail.
  const refusal = wordsOf(answer);
  if (refusal) throw new Error(refusal);
  return answer;
}

/** A message as the server stores it. */
export interface ChatRow {
  role: 'user' | 'assistant';
  content: string;
  /** In UTC, although it names no time zone. */
  created_at: string;
}
const HISTORY = '/api/ai/history';

/** A phone alone keeps no history. */
export const hasChatHistory = () => !isNative || !!getServerUrl();
/** Returns the stored messages, the oldest first. */
export async function getChatHistory(): Promise<ChatRow[]> {
  const rows = await ZvApi.get<ChatRow[]>(HISTORY);
  if (!Array.isArray(rows)) throw new Error(translate('errors.no_conversation'));
  return rows;
}
export const addToChatHistory = (message: Pick<ChatRow, 'role' | 'content'>) =>
  ZvApi.post(HISTORY, message);
export const clearChatHistory = () => ZvApi.del(HISTORY);
