import { DEFAULT_AI_MODELS } from '@/assistant/models';

/** The names of the providers. The last one is the key of a text. */
export const AI_PROVIDERS: Record<string, string> = {
  claude: 'Anthropic Claude',
  openai: 'OpenAI',
  gemini: 'Google Gemini',
  'oai-compat': 'settings_kivo.labels.compatible',
};

type Trait =
  | 'fast_cheapest'
  | 'balanced'
  | 'smarter'
  | 'most_capable'
  | 'previous'
  | 'cheapest'
  | 'cheap'
  | 'fast';

interface Menu {
  /** An example for the field in which another model's id is typed. */
  example: string;
  keyPage: string;
  /** The name of each model, and the key of its description, by the model's id. */
  models: Record<string, readonly [name: string, trait: Trait]>;
}
/**
 * The models of each provider. Providers that are only compatible with OpenAI have no menu, because
 * nobody knows their models.
 */
const AI_MODEL_CHOICES: Record<string, Menu> = {
  claude: {
    example: 'claude-sonnet-5-5',
    keyPage: 'console.anthropic.com/settings/keys',
    models: {
      'claude-haiku-5-5': ['Claude Haiku 5.5', 'fast_cheapest'],
      'claude-sonnet-5-5': ['Claude Sonnet 5.5', 'balanced'],
      'claude-opus-5-5': ['Claude Opus 5.5', 'smarter'],
      'claude-fable-5-1': ['Claude Fable 5.1', 'most_capable'],
      'claude-sonnet-5': ['Claude Sonnet 5', 'previous'],
      'claude-opus-5': ['Claude Opus 5', 'previous'],
      'claude-fable-5': ['Claude Fable 5', 'previous'],
      'claude-opus-4-8': ['Claude Opus 4.8', 'previous'],
    },
  },
  openai: {
    example: 'gpt-5.6-terra',
    keyPage: 'platform.openai.com/api-keys',
    models: {
      'gpt-6-luna': ['GPT-6 Luna', 'fast_cheapest'],
      'gpt-5.6-terra': ['GPT-5.6 Terra', 'balanced'],
      'gpt-5.6-sol': ['GPT-5.6 Sol', 'most_capable'],
      'gpt-5.6-luna': ['GPT-5.6 Luna', 'previous'],
      'gpt-4o-mini': ['GPT-4o mini', 'previous'],
      'gpt-4o': ['GPT-4o', 'previous'],
    },
  },
  gemini: {
    example: 'gemini-3.8-flash',
    keyPage: 'aistudio.google.com/apikey',
    models: {
      'gemini-3.1-flash-lite': ['Gemini 3.1 Flash Lite', 'cheapest'],
      'gemini-3.5-flash-lite': ['Gemini 3.5 Flash Lite', 'cheap'],
      'gemini-3.8-flash': ['Gemini 3.8 Flash', 'fast'],
      'gemini-3.1-pro-preview': ['Gemini 3.1 Pro Preview', 'most_capable'],
      'gemini-3.6-flash': ['Gemini 3.6 Flash', 'previous'],
    },
  },
};

export const menuOf = (provider: string): Menu | undefined => AI_MODEL_CHOICES[provider];

const usualModel = (provider: string): string =>
  (DEFAULT_AI_MODELS as Record<string, string>)[provider] ?? '';

/** Returns the chosen model, or else the provider's default. */
export const modelInUse = (provider: string, model: string) => model || usualModel(provider);

/**
 * Returns the model to use after another provider was chosen. It stays the same if that provider
 * has it.
 */
export const modelAfter = (provider: string, model: string) =>
  provider === 'oai-compat' || (model && menuOf(provider)?.models[model])
    ? model
    : usualModel(provider);

/** The key that has worked with each provider. */
type KnownKeys = Readonly<Record<string, string>>;

/**
 * Returns the key to show after another provider was chosen. A key that has worked with the
 * previous provider must not be sent to another company. One that has never worked may be meant for
 * the new provider.
 */
export const keyAfter = (known: KnownKeys, from: string, to: string, key: string): string =>
  key && known[from] !== key ? key : (known[to] ?? '');
