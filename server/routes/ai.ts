import { Hono } from 'hono';
import { chatWithProvider } from '@/assistant/model-providers';
import type { ModelAccess, ModelMessage, Reply, Round, ToolOffer } from '@/assistant/question';
import type { Context, Env } from '../context';
import { fetchPatiently } from '../fetch-outside';
import {
  readAll,
  bodyOf,
  list,
  maybe,
  oneOf,
  parseJson,
  record,
  refuse,
  refuseFor,
  text,
} from '../input';
import { answerSlowly } from '../slow-answer';

/** Returns the language model that the environment sets for everybody, if it does. */
export function modelOfServer(): ModelAccess | undefined {
  const { AI_PROVIDER, AI_API_KEY = '', AI_MODEL = '', AI_BASE_URL = '' } = process.env;
  return AI_PROVIDER
    ? { provider: AI_PROVIDER, apiKey: AI_API_KEY, model: AI_MODEL, baseUrl: AI_BASE_URL }
    : undefined;
}

type Sent = Record<string, unknown>;
interface Part {
  text?: string;
  image_url?: { url?: string };
}
const speaker = oneOf('user', 'assistant');

/** A message is text, or a picture with text beside it. */
function messageOf(sent: Sent): ModelMessage {
  const { role } = readAll(sent, { role: speaker });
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

/**
 * Returns a reply as clients get it. They send `assistantMessage` back with the next question. A
 * call is known by its place, so clients never see the provider's own ids.
 */
const turnToClient = ({ text, isCut, calls, turn }: Reply) => ({
  text,
  isCut,
  toolCalls: calls.map(({ name, args }, place) => ({ id: String(place), name, args })),
  assistantMessage: { role: 'assistant', content: text, calls, turn },
});

function roundOf(sent: Sent, answers: Sent[]): Round {
  const calls = list(record)(sent.calls, 'calls') as unknown as Reply['calls'];
  const results = calls.map((call, place) => {
    const answer = answers.find(({ tool_call_id }) => tool_call_id === String(place));
    const { content } = readAll(
      answer ?? refuse('server.tool_without_answer', 400, { name: call.name }),
      { content: text },
    );
    return { call, result: parseJson(content) };
  });
  return { turn: sent.turn, results };
}

/**
 * Splits a conversation into the messages and the rounds of calls after them, each with its
 * answers.
 */
function conversationOf(sent: Sent[]): { messages: ModelMessage[]; rounds: Round[] } {
  const first = sent.findIndex(({ calls }) => calls);
  if (first < 0) return { messages: sent.map(messageOf), rounds: [] };
  const since = sent.slice(first);
  const starts = since.flatMap(({ calls }, place) => (calls ? place : []));
  return {
    messages: sent.slice(0, first).map(messageOf),
    rounds: starts.map((at, n) => roundOf(since[at]!, since.slice(at + 1, starts[n + 1]))),
  };
}

const tool = (value: unknown, name: string) =>
  readAll(record(value, name), {
    name: text,
    description: text,
    parameters: record,
  }) as object as ToolOffer;

export const ai = ({ services, chat, sql }: Context) =>
  new Hono<Env>()
    /** Asks the model with the server's own key, which nobody else gets to see. */
    .post('/chat', async (c) => {
      const access = modelOfServer() ?? refuse('server.no_assistant', 404);
      const asked = readAll(await bodyOf(c), {
        systemPrompt: text,
        messages: list(record),
        tools: maybe(list(tool)),
      });
      const question = {
        system: asked.systemPrompt,
        ...conversationOf(asked.messages),
        tools: asked.tools ?? [],
      };
      const { signal } = c.req.raw;
      const reply = chatWithProvider(access, question, services, signal, fetchPatiently);
      return answerSlowly(
        c,
        reply.then(turnToClient, (error) => refuseFor(error, 502)),
      );
    })
    .get('/history', (c) => c.json(chat.since(c.get('owner'))))
    .post('/history', async (c) => {
      const { role, content } = readAll(await bodyOf(c), { role: speaker, content: text });
      return c.json(sql.write(() => chat.add(c.get('owner'), role, content, sql.tick())));
    })
    .delete('/history', (c) => {
      chat.erase(c.get('owner'));
      return c.json({ ok: true });
    });
