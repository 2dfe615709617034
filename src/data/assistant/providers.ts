/*
 * Sends a conversation to one of several providers of language models and returns the answer as
 * plain text. Each provider has one function that turns the access and the question into an
 * address, headers and a body without sending them, and another that picks the words out of the
 * parsed answer. `chatWithProvider` checks the access, finds the provider in a table by name,
 * makes the request and treats refusals alike for all. Nothing is remembered between calls, so
 * each question must carry the whole conversation.
 */
import { SERVICES, type Services } from '@/domain/services';
import { DEFAULT_AI_MODELS, normalizeModelId, resolveGeminiModel } from './models';

export interface Picture {
  mimeType: string;
  base64: string;
}
export interface Message {
  role: 'user' | 'assistant';
  text: string;
  picture?: Picture;
}
/** A conversation that waits for the model's next words. */
export interface Question {
  system: string;
  messages: Message[];
}
/** Who is asked, and by whom. */
export interface Access {
  provider: string;
  apiKey: string;
  /** The provider's usual one when empty. */
  model: string;
  /** Where an "OpenAI Compatible" one is found. */
  baseUrl: string;
}

interface Call {
  url: string;
  headers: Record<string, string>;
  body: object;
}
/**
 * `Answer` is the shape of the parsed JSON. Nothing checks it at run time, so its fields are
 * optional and `textOf` must cope without them.
 */
interface Provider<Answer> {
  /** Stands before the status of a refusal that gives no reason. */
  name: string;
  call(access: Access, question: Question, services: Services): Call;
  textOf(answer: Answer): string | null | undefined;
}

const MOST_WORDS = 4096;
/**
 * A part without text becomes an empty list, which `flatMap` drops: "a", nothing and "b" give two
 * lines, not three. A missing list gives an empty string.
 */
const joined = (parts: { text?: string }[] = []) =>
  parts.flatMap(({ text }) => text ?? []).join('\n');

/** Most servers of models take messages in this form, our own too. */
export const openAiMessage = ({ role, text, picture }: Message) => ({
  role,
  content: picture
    ? [
        {
          type: 'image_url',
          image_url: { url: `data:${picture.mimeType};base64,${picture.base64}` },
        },
        { type: 'text', text },
      ]
    : text,
});

const claude: Provider<{ content?: { type: string; text?: string }[] }> = {
  name: 'Claude API',
  call: ({ apiKey, model }, { system, messages }, { anthropic }) => ({
    url: `${anthropic}/v1/messages`,
    headers: {
      'x-api-key': apiKey,
      'anthropic-version': '2023-06-01',
      'anthropic-dangerous-direct-browser-access': 'true',
    },
    body: {
      model: model || DEFAULT_AI_MODELS.claude,
      max_tokens: MOST_WORDS,
      system,
      messages: messages.map(({ role, text, picture }) => ({
        role,
        content: picture
          ? [
              {
                type: 'image',
                source: { type: 'base64', media_type: picture.mimeType, data: picture.base64 },
              },
              { type: 'text', text },
            ]
          : text,
      })),
    },
  }),
  // Blocks of other types are left out, so only words meant as the answer are joined.
  textOf: ({ content }) => joined(content?.filter(({ type }) => type === 'text')),
};

const compatible: Provider<{ choices?: { message?: { content?: string | null } }[] }> = {
  name: 'AI API',
  call({ apiKey, model, baseUrl }, { system, messages }, { openAi }) {
    // OpenAI's newer models refuse `max_tokens`, while many compatible servers know only that
    // name. The comparison is exact, so `baseUrl` must be the very string in `services`.
    const limit = baseUrl === openAi ? 'max_completion_tokens' : 'max_tokens';
    // Spreading an empty key adds nothing, so a server that needs no key gets no Authorization
    // header.
    return {
      url: `${baseUrl}/v1/chat/completions`,
      headers: { Accept: 'application/json', ...(apiKey && { Authorization: `Bearer ${apiKey}` }) },
      body: {
        model,
        messages: [{ role: 'system', content: system }, ...messages.map(openAiMessage)],
        stream: false,
        [limit]: MOST_WORDS,
      },
    };
  },
  textOf: ({ choices }) => choices?.[0]?.message?.content,
};

const gemini: Provider<{ candidates?: { content?: { parts?: { text?: string }[] } }[] }> = {
  name: 'Gemini API',
  // The model's name is encoded because it becomes part of the path, where a slash would lead
  // elsewhere. This interface calls the assistant's role "model".
  call: ({ apiKey, model }, { system, messages }, services) => ({
    url: `${services.gemini}/v1beta/models/${encodeURIComponent(resolveGeminiModel(model))}:generateContent`,
    // Not in the address, which ends up in logs.
    headers: { 'x-goog-api-key': apiKey },
    body: {
      systemInstruction: { parts: [{ text: system }] },
      contents: messages.map(({ role, text, picture }) => ({
        role: role === 'assistant' ? 'model' : 'user',
        parts: [
          ...(picture
            ? [{ inlineData: { mimeType: picture.mimeType, data: picture.base64 } }]
            : []),
          { text },
        ],
      })),
    },
  }),
  textOf: ({ candidates }) => joined(candidates?.[0]?.content?.parts),
};

/**
 * Each provider reads a different answer. `never` lets them share one table, at the price of the
 * cast in `chatWithProvider`.
 */
const PROVIDERS: Record<string, Provider<never>> = {
  claude,
  openai: {
    ...compatible,
    // Overwrites any base URL in the settings, so one entered for a compatible server doesn't
    // divert these requests.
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
      // `compatible.call` appends a path that begins with a slash, so those at the end must go. An
      // address of slashes alone becomes empty and counts as missing.
      const baseUrl = access.baseUrl.replace(/\/+$/, '');
      const lacking = !baseUrl ? 'Base URL' : !access.model && 'model name';
      if (lacking)
        throw new Error(
          `OpenAI Compatible provider needs a ${lacking}. Set one in Settings → AI Assistant.`,
        );
      return compatible.call({ ...access, baseUrl }, question, services);
    },
  },
};

/** Asks a provider in the name of whoever the key belongs to. */
export async function chatWithProvider(
  access: Access,
  question: Question,
  services: Services = SERVICES,
): Promise<string> {
  if (!access.apiKey && access.provider !== 'oai-compat')
    throw new Error('No API key configured. Add one in Settings → AI Assistant.');
  // A plain lookup would also find inherited names such as "constructor". `hasOwn` makes them
  // unknown providers.
  const provider = Object.hasOwn(PROVIDERS, access.provider) && PROVIDERS[access.provider];
  if (!provider) throw new Error(`Unknown AI provider: ${access.provider}`);
  const { url, headers, body } = provider.call(access, question, services);
  const response = await fetch(url, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json', ...headers },
    body: JSON.stringify(body),
  });
  if (!response.ok) {
    // A proxy before it refuses with a page.
    const refusal = await response.json().catch(() => null);
    // `||` also skips an empty message, so the person then reads, for example, "Gemini API error
    // 503".
    throw new Error(refusal?.error?.message || `${provider.name} error ${response.status}`);
  }
  return provider.textOf((await response.json()) as never) ?? '';
}
