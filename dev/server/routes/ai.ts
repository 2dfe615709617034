import { Hono } from 'hono';
import { chatWithProvider, type Access, type Message } from '@/data/assistant/providers';
import type { Context, Env } from '../context';
import { all, bodyOf, list, oneOf, record, refuse, text } from '../input';

/** The language model that the environment names for everybody, if it does. */
export function modelOfServer(): Access | undefined {
  const { AI_PROVIDER, AI_API_KEY = '', AI_MODEL = '', AI_BASE_URL = '' } = process.env;
  return AI_PROVIDER
    ? { provider: AI_PROVIDER, apiKey: AI_API_KEY, model: AI_MODEL, baseUrl: AI_BASE_URL }
    : undefined;
}

interface Part {
  text?: string;
  image_url?: { url?: string };
}

/** A message is text, or a picture with text beside it. */
function messageOf(sent: Record<string, unknown>): Message {
  const { role } = all(sent, { role: oneOf('user', 'assistant') });
  if (typeof sent.content === 'string') return { role, text: sent.content };
  const parts: Part[] = list(record)(sent.content, 'content');
  const url = parts.find((part) => part.image_url)?.image_url?.url ?? '';
  const [, mimeType, base64] = /^data:([^;,]+);base64,(.+)$/s.exec(url) ?? [];
  return {
    role,
    text: parts.flatMap((part) => part.text ?? []).join('\n'),
    picture: mimeType && base64 ? { mimeType, base64 } : undefined,
  };
}

/** Asks it with the server's own key, which nobody else gets to see. */
export const ai = ({ services }: Context) =>
  new Hono<Env>().post('/chat', async (c) => {
    const access = modelOfServer() ?? refuse('This server has no assistant.', 404);
    const asked = all(await bodyOf(c), { systemPrompt: text, messages: list(record) });
    const question = { system: asked.systemPrompt, messages: asked.messages.map(messageOf) };
    const answer = chatWithProvider(access, question, services);
    return c.json({ text: await answer.catch((error: Error) => refuse(error.message, 502)) });
  });
