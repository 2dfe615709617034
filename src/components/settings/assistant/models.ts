import { DEFAULT_AI_MODELS } from '@/assistant/models';

/** The names of the providers; the last one is a description, so its text is looked up. */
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
  /** By their ids: the name, and the key of what is said about it. */
  models: Record<string, readonly [name: string, trait: Trait]>;
}
/** The models of each provider. For "OpenAI Compatible" ones there is no menu: the id is typed. */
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

/** The model that is asked: the chosen one, else the provider's usual one. */
export const modelInUse = (provider: string, model: string) => model || usualModel(provider);

/**
 * The model after another provider was chosen: the same one if that provider may have it, else its usual one.
 */
export const modelAfter = (provider: string, model: string) =>
  provider === 'oai-compat' || (model && menuOf(provider)?.models[model])
    ? model
    : usualModel(provider);

/** Which key worked with which provider. */
type KnownKeys = Readonly<Record<string, string>>;

/**
 * The key to show once another provider is chosen. A key that worked with the provider before must not go
 * to another company; one that never worked may have been meant for the next.
 */
export const keyAfter = (known: KnownKeys, from: string, to: string, key: string): string =>
  key && known[from] !== key ? key : (known[to] ?? '');
