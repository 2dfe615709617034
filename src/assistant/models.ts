/**
 * Holds the language models that people can choose from, and turns an id that was typed or saved
 * earlier into the one to ask for. Each menu has a usual model for when no choice was made, and
 * gives its models a trait, which is the key of a text and not the text itself. An id goes through
 * the aliases first; a Gemini id is then also held against the retired ones and falls back to the
 * usual model. Ids that neither table knows pass unchanged, so a model outside the menus can be
 * used as well.
 */
type Trait =
  | 'fast_cheapest'
  | 'balanced'
  | 'smarter'
  | 'most_capable'
  | 'previous'
  | 'cheapest'
  | 'cheap'
  | 'fast';

/** The models of a provider. */
export interface ModelMenu {
  /** The one that is used where nobody has chosen one. */
  usual: string;
  /** An example for the field in which another model's id is typed. */
  example: string;
  /**
   * Written without a scheme, so a link needs one put in front.
   */
  keyPage: string;
  /** The name of each model, and the key of its description, by the model's id. */
  models: Record<string, readonly [name: string, trait: Trait]>;
}

export const CLAUDE_MODELS: ModelMenu = {
  usual: 'claude-haiku-5-5',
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
};

export const OPENAI_MODELS: ModelMenu = {
  usual: 'gpt-5.6-luna',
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
};

export const GEMINI_MODELS: ModelMenu = {
  usual: 'gemini-3.8-flash',
  example: 'gemini-3.8-flash',
  keyPage: 'aistudio.google.com/apikey',
  models: {
    'gemini-3.1-flash-lite': ['Gemini 3.1 Flash Lite', 'cheapest'],
    'gemini-3.5-flash-lite': ['Gemini 3.5 Flash Lite', 'cheap'],
    'gemini-3.8-flash': ['Gemini 3.8 Flash', 'fast'],
    'gemini-3.1-pro-preview': ['Gemini 3.1 Pro Preview', 'most_capable'],
    'gemini-3.6-flash': ['Gemini 3.6 Flash', 'previous'],
  },
};

/**
 * An id is looked up here once, so each alias has to lead straight to a final id and not to
 * another alias.
 */
const MODEL_ALIASES: Record<string, string> = {
  'gemini-3.1-pro': 'gemini-3.1-pro-preview',
  'gemini-3-pro-preview': 'gemini-3.1-pro-preview',
  'gpt-5.6': 'gpt-5.6-sol',
};

/** Models that no longer exist but may still be in somebody's settings. */
const RETIRED_GEMINI_MODELS = [
  'gemini-1.5-flash',
  'gemini-1.5-pro',
  'gemini-2.0-flash',
  'gemini-2.0-flash-001',
  'gemini-2.0-flash-lite',
  'gemini-2.0-flash-lite-001',
  'gemini-2.0-flash-lite-preview',
  'gemini-2.0-flash-lite-preview-02-05',
  'gemini-2.5-pro-preview-03-25',
  'gemini-2.5-pro-preview-05-06',
  'gemini-2.5-pro-preview-06-05',
  'gemini-2.5-flash-preview-05-20',
  'gemini-2.5-flash-preview-09-25',
  'gemini-2.5-flash-lite-preview-09-2025',
  'gemini-3.1-flash-lite-preview',
];

/**
 * Only own keys count: an id such as "constructor" would otherwise find something inherited by the
 * object instead of being returned as it is.
 */
export const normalizeModelId = (id: string): string =>
  Object.hasOwn(MODEL_ALIASES, id) ? MODEL_ALIASES[id]! : id;

/**
 * Aliases come first, so the retired list is compared with the id that would really be sent. An
 * empty id and "gemini-2.0-flash" both give "gemini-3.8-flash", while "gemini-3-pro-preview" gives
 * "gemini-3.1-pro-preview". The usual model must never be in the retired list itself.
 */
export function resolveGeminiModel(id: string): string {
  const model = normalizeModelId(id || GEMINI_MODELS.usual);
  return RETIRED_GEMINI_MODELS.includes(model) ? GEMINI_MODELS.usual : model;
}
