import { getServerUrl, isNative } from '@/app/runtime';
import { request, type ServerError } from '@/app/server/request';
import { translate } from '@/i18n';
import { ZvApi } from './index';

/** A model thinks for as long as it takes; only a server that is gone is given up. */
const PATIENCE = 10 * 60_000;

interface Asked {
  systemPrompt: string;
  messages: unknown[];
  tools?: object[];
}
interface Answer {
  text?: string;
  isCut?: boolean;
  /** What has to be answered first, each by a message of the role "tool". */
  toolCalls?: { id: string; name: string; args?: Record<string, unknown> }[];
  /** Goes back unchanged, before those. */
  assistantMessage?: unknown;
}

export async function chatViaServer(body: Asked, signal?: AbortSignal): Promise<Answer> {
  try {
    return await request<Answer>('POST', '/api/ai/chat', { body, timeout: PATIENCE, signal });
  } catch (error) {
    const { status, reason } = error as ServerError;
    if (status === 401) throw new Error(translate('errors.ai_not_signed_in'), { cause: error });
    throw status && !reason
      ? new Error(translate('errors.ai_status', { status }), { cause: error })
      : error;
  }
}

/** A message as the server keeps it. */
export interface ChatRow {
  role: 'user' | 'assistant';
  content: string;
  /** In UTC, without saying so. */
  created_at: string;
}
const HISTORY = '/api/ai/history';

/** A phone alone keeps no history. */
export const hasChatHistory = () => !isNative || !!getServerUrl();
/** The oldest first. */
export async function getChatHistory(): Promise<ChatRow[]> {
  const rows = await ZvApi.get<ChatRow[]>(HISTORY);
  if (!Array.isArray(rows)) throw new Error(translate('errors.no_conversation'));
  return rows;
}
export const addToChatHistory = (message: Pick<ChatRow, 'role' | 'content'>) =>
  ZvApi.post(HISTORY, message);
export const clearChatHistory = () => ZvApi.del(HISTORY);
