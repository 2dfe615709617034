import { SERVICES, type Services } from '@/domain/services';
import { SaidError } from '@/domain/text-key';
import { claude } from './claude';
import { compatible } from './compatible';
import { gemini } from './gemini';
import { DEFAULT_AI_MODELS, normalizeModelId } from './models';
import type { ModelAccess, ModelProvider, Question, Reply } from './question';

export type { ModelAccess, ModelMessage, Picture, Question, Reply } from './question';

const MODEL_PROVIDERS: Record<string, ModelProvider<never>> = {
  claude,
  openai: {
    ...compatible,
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
      const baseUrl = access.baseUrl.replace(/(\/v1)?\/*$/, '');
      if (!baseUrl)
        throw new SaidError(
          'OpenAI Compatible provider needs a Base URL. Set one in Settings → AI Assistant.',
          { key: 'kivo.errors.no_base_url' },
        );
      if (!access.model)
        throw new SaidError(
          'OpenAI Compatible provider needs a model name. Set one in Settings → AI Assistant.',
          { key: 'kivo.errors.no_model' },
        );
      return compatible.call({ ...access, baseUrl }, question, services);
    },
  },
};

/** Asks a provider for the model's next reply, with the person's key. */
export async function chatWithProvider(
  access: ModelAccess,
  question: Question,
  services: Services = SERVICES,
  signal?: AbortSignal,
  send: (url: string, options: RequestInit) => Promise<Response> = fetch,
): Promise<Reply> {
  if (!access.apiKey && access.provider !== 'oai-compat')
    throw new SaidError('No API key configured. Add one in Settings → AI Assistant.', {
      key: 'kivo.errors.no_api_key',
    });
  const provider =
    Object.hasOwn(MODEL_PROVIDERS, access.provider) && MODEL_PROVIDERS[access.provider];
  if (!provider)
    throw new SaidError(`Unknown AI provider: ${access.provider}`, {
      key: 'kivo.errors.unknown_provider',
      values: { name: access.provider },
    });
  const { url, headers, body } = provider.call(access, question, services);
  const response = await send(url, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json', ...headers },
    body: JSON.stringify(body),
    signal,
  }).catch((error: Error) => {
    signal?.throwIfAborted();
    const { host } = new URL(url);
    console.warn('[ai]', host, error.message);
    // Only a model at home may be switched off.
    const isOwn = access.provider === 'oai-compat';
    throw new SaidError(`${host} did not answer.`, {
      key: isOwn ? 'kivo.errors.silent' : 'kivo.errors.unreachable',
      values: { host },
    });
  });
  if (!response.ok) {
    // A proxy in between may answer with an HTML page.
    const refusal = await response.json().catch(() => null);
    const said: unknown = refusal?.error?.message;
    if (said) throw new Error(String(said));
    const { status } = response;
    throw new SaidError(`${provider.name} error ${status}`, {
      key: 'kivo.errors.refused',
      values: { name: provider.name, status },
    });
  }
  let reply: Reply;
  try {
    reply = provider.read((await response.json()) as never);
  } catch {
    signal?.throwIfAborted();
    throw new SaidError(`The answer of ${provider.name} broke off.`, {
      key: 'kivo.errors.broke_off',
      values: { name: provider.name },
    });
  }
  if (reply.isRefusal && !reply.text)
    throw new SaidError('The model refuses to answer this.', { key: 'kivo.errors.refuses' });
  return reply;
}
