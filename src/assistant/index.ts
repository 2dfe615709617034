/*
 * Sends a question either to the server's model or to the one in the person's settings, and gives
 * back the same kind of reply from both. A reply's `turn` keeps the format of whoever answered, so
 * the rounds of one conversation have to go back to the same kind of model.
 */
import { get } from 'svelte/store';
import { services } from '@/app/runtime/services';
import { envLocks, settings } from '@/app/settings';
import { chatViaServer } from '@/data/api/assistant';
import { openAiMessage } from './compatible';
import { chatWithProvider } from './model-providers';
import type { Question, Reply } from './question';

export { isRunAtHome } from './model-providers';
export type { ModelMessage, Picture, Question, Reply } from './question';
export { acquireWakeLock } from './wake-lock';

/** Asks the model of the server, which takes precedence over the person's own. */
async function askServer(question: Question, signal?: AbortSignal): Promise<Reply> {
  const { system, messages, tools, rounds = [] } = question;
  // Each round is flattened into the model's turn and then one message for each result, the order
  // in which a chat format expects them.
  const answered = rounds.flatMap(({ turn, results }) => [
    turn,
    ...results.map(({ call: { id, name }, result }) => ({
      role: 'tool',
      tool_call_id: id,
      name,
      content: JSON.stringify(result),
    })),
  ]);
  const said = [...messages.map(openAiMessage), ...answered];
  const answer = await chatViaServer({ systemPrompt: system, messages: said, tools }, signal);
  // Missing text or calls become an empty string or list, so that callers such as `converse` can
  // read `calls.length` without a check.
  const { text, isCut, toolCalls, assistantMessage } = answer;
  return {
    text: text ?? '',
    isCut,
    calls: (toolCalls ?? []).map(({ id, name, args }) => ({ id, name, args: args ?? {} })),
    turn: assistantMessage,
  };
}

/** Returns the model's next reply: words, or calls of tools. */
export function askForReply(question: Question, signal?: AbortSignal): Promise<Reply> {
  // The lock and the settings are read anew for each question, so a change takes effect at the
  // next one.
  if (get(envLocks).ai) return askServer(question, signal);
  const access = {
    provider: settings.aiProvider.get() || 'claude',
    apiKey: settings.aiApiKey.get(),
    model: settings.aiModel.get(),
    baseUrl: settings.aiBaseUrl.get(),
  };
  return chatWithProvider(access, question, services, signal);
}

/** Asks a question without tools, and returns the answer. */
export const askModel = async (question: Question): Promise<string> =>
  (await askForReply(question)).text;
