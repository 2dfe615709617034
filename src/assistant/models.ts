/** The models that are used where nobody has chosen one. */
export const DEFAULT_AI_MODELS = {
  claude: 'claude-haiku-5-5',
  openai: 'gpt-5.6-luna',
  gemini: 'gemini-3.8-flash',
};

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

export const normalizeModelId = (id: string): string =>
  Object.hasOwn(MODEL_ALIASES, id) ? MODEL_ALIASES[id]! : id;

export function resolveGeminiModel(id: string): string {
  const model = normalizeModelId(id || DEFAULT_AI_MODELS.gemini);
  return RETIRED_GEMINI_MODELS.includes(model) ? DEFAULT_AI_MODELS.gemini : model;
}
