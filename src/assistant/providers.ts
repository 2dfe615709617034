/*
 * Sends a question to the provider that the access names, and returns the answer in the one shape
 * that all providers share. An entry of the table builds the address, headers and body from access
 * and question, and later reads the provider's own answer format; the request in between is the
 * same for all. Whatever goes wrong is thrown as an error whose message can be shown.
 */
import { SERVICES, type Services } from '@/domain/services';
import { claude } from './claude';
import { compatible } from './compatible';
import { gemini } from './gemini';
import { DEFAULT_AI_MODELS, normalizeModelId } from './models';
import type { Access, Provider, Question, Reply } from './question';

export type { Access, Message, Picture, Question, Reply } from './question';

const PROVIDERS: Record<string, Provider<never>> = {
  claude,
  openai: {
    ...compatible,
    // Replaces the address whatever the access holds, so a base URL left over in it has no effect
    // here.
    call: (access, question, services) =>
      compatible.call(
        {
          ...access,
          model: normalizeModelId(access.model || DEFAULT_AI_MODELS.openai),
          baseUrl: services.openAi,
        },
        question,
        services,
      ),
  },
  gemini,
  'oai-compat': {
    ...compatible,
    call(access, question, services) {
      const baseUrl = access.baseUrl.replace(/\/+$/, '');
      // The address is checked first: when both are missing, the message names only the Base URL.
      // With both present this is false.
      const lacking = !baseUrl ? 'Base URL' : !access.model && 'model name';
      if (lacking)
        throw new Error(
          `OpenAI Compatible provider needs a ${lacking}. Set one in Settings → AI Assistant.`,
        );
      return compatible.call({ ...access, baseUrl }, question, services);
    },
  },
};

/** Asks a provider in the name of whoever the key belongs to, for its next words or calls. */
export async function chatWithProvider(
  access: Access,
  question: Question,
  services: Services = SERVICES,
  signal?: AbortSignal,
): Promise<Reply> {
  // This comes before the provider is looked up, so an unknown provider without a key is reported
  // as a missing key.
  if (!access.apiKey && access.provider !== 'oai-compat')
    throw new Error('No API key configured. Add one in Settings → AI Assistant.');
  const provider = Object.hasOwn(PROVIDERS, access.provider) && PROVIDERS[access.provider];
  if (!provider) throw new Error(`Unknown AI provider: ${access.provider}`);
  const { url, headers, body } = provider.call(access, question, services);
  const response = await fetch(url, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json', ...headers },
    body: JSON.stringify(body),
    signal,
  });
  if (!response.ok) {
    // A proxy before it refuses with a page.
    const refusal = await response.json().catch(() => null);
    // The provider's own words go first. When the body was no JSON, `refusal` is null and the name
    // and status have to do.
    throw new Error(refusal?.error?.message || `${provider.name} error ${response.status}`);
  }
  return provider.read((await response.json()) as never);
}
