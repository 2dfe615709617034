import { request, type ServerError } from '@/app/server/request';

/** A model thinks for as long as it takes; only a server that is gone is given up. */
const PATIENCE = 10 * 60_000;

interface Asked {
  systemPrompt: string;
  messages: { role: string; content: unknown }[];
}

export async function chatViaServer(body: Asked): Promise<string> {
  try {
    const options = { body, timeout: PATIENCE };
    return (await request<{ text?: string }>('POST', '/api/ai/chat', options)).text ?? '';
  } catch (error) {
    const { status, reason } = error as ServerError;
    if (status === 401)
      throw new Error('Not signed in — sign in again to use AI features.', { cause: error });
    throw status && !reason ? new Error(`AI proxy error ${status}`, { cause: error }) : error;
  }
}
