import { get } from 'svelte/store';
import { services } from '@/app/runtime/services';
import { envLocks, settings } from '@/app/settings';
import { chatViaServer } from '@/data/api/assistant';
import { chatWithProvider, openAiMessage, type Question } from './providers';

export type { Message, Picture, Question } from './providers';
export { acquireWakeLock } from './wake-lock';

/** What the model answers, in words. A server that has one is asked in place of the person's own. */
export function askModel({ system, messages }: Question): Promise<string> {
  if (get(envLocks).ai)
    return chatViaServer({ systemPrompt: system, messages: messages.map(openAiMessage) });
  const access = {
    provider: settings.aiProvider.get() || 'claude',
    apiKey: settings.aiApiKey.get(),
    model: settings.aiModel.get(),
    baseUrl: settings.aiBaseUrl.get(),
  };
  return chatWithProvider(access, { system, messages }, services);
}
