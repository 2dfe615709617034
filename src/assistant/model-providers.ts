import { SERVICES, type Services } from '@/domain/services';
import { SaidError } from '@/domain/text-key';
import { claude } from './claude';
import { compatible } from './compatible';
import { gemini } from './gemini';
import {
  CLAUDE_MODELS,
  GEMINI_MODELS,
  normalizeModelId,
  OPENAI_MODELS,
  type ModelMenu,
} from './models';
import type { ModelAccess, ModelProvider, Question, Reply } from './question';

export type { ModelAccess, ModelMessage, Picture, Question, Reply } from './question';

interface Row extends ModelProvider<never> {
  /** What people choose in the settings: a name, or the key of a text. */
  label: string;
  /** What new users choose. They are offered only providers that have this. */
  labelForNewUsers?: string;
  /** Without it, people run the models themselves: nobody knows which, and there may be no key. */
  menu?: ModelMenu;
}

/** The providers of language models: how they are asked, and how people choose them. */
export const MODEL_PROVIDERS: Readonly<Record<string, Row>> = {
  claude: {
    ...claude,
    label: 'Anthropic Claude',
    labelForNewUsers: 'Anthropic (Claude)',
    menu: CLAUDE_MODELS,
  },
  openai: {
    ...compatible,
    label: 'OpenAI',
    labelForNewUsers: 'OpenAI (ChatGPT)',
    menu: OPENAI_MODELS,
    call: (access, question, services) =>
      compatible.call(
        {
          ...access,
          model: normalizeModelId(access.model || OPENAI_MODELS.usual),
          baseUrl: services.openAi,
        },
        question,
        services,
      ),
  },
  gemini: {
    ...gemini,
    label: 'Google Gemini',
    labelForNewUsers: 'Google (Gemini)',
    menu: GEMINI_MODELS,
  },
  'oai-compat': {
    ...compatible,
    label: 'settings_kivo.labels.compatible',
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

const find = (provider: string): Row | undefined =>
  Object.hasOwn(MODEL_PROVIDERS, provider) ? MODEL_PROVIDERS[provider] : undefined;

/** Returns the provider's models, unless people run those themselves. */
export const menuOf = (provider: string) => find(provider)?.menu;

/** Whether people run the models themselves. Then they are reached by an address, maybe without a key. */
export const isRunAtHome = (provider: string) => !!find(provider) && !menuOf(provider);

/** Asks a provider for the model's next reply, with the person's key. */
export async function chatWithProvider(
  access: ModelAccess,
  question: Question,
  services: Services = SERVICES,
  signal?: AbortSignal,
  send: (url: string, options: RequestInit) => Promise<Response> = fetch,
): Promise<Reply> {
  if (!access.apiKey && !isRunAtHome(access.provider))
    throw new SaidError('No API key configured. Add one in Settings → AI Assistant.', {
      key: 'kivo.errors.no_api_key',
    });
  const provider = find(access.provider);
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
    throw new SaidError(`${host} did not answer.`, {
      key: isRunAtHome(access.provider) ? 'kivo.errors.silent' : 'kivo.errors.unreachable',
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
