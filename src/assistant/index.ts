import { get } from 'svelte/store';
import { services } from '@/app/runtime/services';
import { envLocks, settings } from '@/app/settings';
import { chatViaServer } from '@/data/api/assistant';
import { openAiMessage } from './compatible';
import { chatWithProvider } from './providers';
import type { Question, Reply } from './question';

export type { Message, Picture, Question, Reply } from './question';
export { acquireWakeLock } from './wake-lock';

/** A server that has a model is asked in place of the person's own. */
async function askServer(question: Question, signal?: AbortSignal): Promise<Reply> {
  const { system, messages, tools, rounds = [] } = question;
  const answered = rounds.flatMap(({ turn, results }) => [
    turn,
    ...results.map(({ call: { id, name }, result }) => ({
      ...{ role: 'tool', tool_call_id: id, name },
      content: JSON.stringify(result),
    })),
  ]);
  const said = [...messages.map(openAiMessage), ...answered];
  const answer = await chatViaServer({ systemPrompt: system, messages: said, tools }, signal);
  const { text, toolCalls, assistantMessage } = answer;
  return {
    text: text ?? '',
    calls: (toolCalls ?? []).map(({ id, name, args }) => ({ id, name, args: args ?? {} })),
    turn: assistantMessage,
  };
}

/** The model's next words, or what it calls before it has any. */
export function askForReply(question: Question, signal?: AbortSignal): Promise<Reply> {
  if (get(envLocks).ai) return askServer(question, signal);
  const access = {
    provider: settings.aiProvider.get() || 'claude',
    apiKey: settings.aiApiKey.get(),
    model: settings.aiModel.get(),
    baseUrl: settings.aiBaseUrl.get(),
  };
  return chatWithProvider(access, question, services, signal);
}

/** What the model answers, in words. */
export const askModel = async (question: Question): Promise<string> =>
  (await askForReply(question)).text;
