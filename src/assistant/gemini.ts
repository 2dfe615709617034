/*
 * Builds requests for Gemini's `generateContent` and reads its answers. Messages and rounds both
 * become `contents`, in that order, while the system prompt travels separately. The parts that
 * `read` returns as `turn` are put back unchanged by `roundOf`, so the model sees its own calls
 * before their results.
 */
import type {
  Content,
  FunctionDeclaration,
  GenerateContentResponse,
  Part,
  Schema,
} from '@google/genai';
import { resolveGeminiModel } from './models';
import { joinedText, type ModelMessage, type ModelProvider, type Round } from './question';

/**
 * Gemini knows the assistant as `model`; any other role is sent as `user`.
 */
const contentOf = ({ role, text, picture }: ModelMessage): Content => ({
  role: role === 'assistant' ? 'model' : 'user',
  parts: [
    ...(picture ? [{ inlineData: { mimeType: picture.mimeType, data: picture.base64 } }] : []),
    { text },
  ],
});

/** Gemini accepts only objects as results. */
const recordOf = (result: unknown) =>
  typeof result === 'object' && result && !Array.isArray(result)
    ? (result as Record<string, unknown>)
    : { result };

/**
 * `read` turns a missing id into an empty string, and here that is left out again, so the result
 * is then matched by name alone. A list such as `['a list']` is sent as `{ result: ['a list'] }`.
 */
const roundOf = ({ turn, results }: Round): Content[] => [
  { role: 'model', parts: turn as Part[] },
  {
    role: 'user',
    parts: results.map(({ call: { id, name }, result }) => ({
      functionResponse: { ...(id && { id }), name, response: recordOf(result) },
    })),
  },
];

/**
 * The feedback is needed beside the candidates, because a blocked prompt can come back without any
 * candidate.
 */
type Answer = Pick<GenerateContentResponse, 'candidates' | 'promptFeedback'>;

/** Why Gemini ends without an answer that it could give. */
const REFUSALS = ['SAFETY', 'RECITATION', 'BLOCKLIST', 'PROHIBITED_CONTENT', 'SPII'];

/** The Generative Language API of Google. */
export const gemini: ModelProvider<Answer> = {
  name: 'Gemini API',
  // The model's name is part of the path, so it is encoded to keep a slash or question mark in it
  // from changing the address.
  call: ({ apiKey, model }, { system, messages, tools = [], rounds = [] }, services) => ({
    url: `${services.gemini}/v1beta/models/${encodeURIComponent(resolveGeminiModel(model))}:generateContent`,
    // The key isn't in the address, because addresses end up in logs.
    headers: { 'x-goog-api-key': apiKey },
    body: {
      systemInstruction: { parts: [{ text: system }] } satisfies Content,
      contents: [...messages.map(contentOf), ...rounds.flatMap(roundOf)],
      ...(tools.length && {
        tools: [
          {
            functionDeclarations: tools.map(
              ({ name, description, parameters }): FunctionDeclaration => ({
                name,
                description,
                // Gemini refuses an empty list of parameters.
                ...(Object.keys(parameters.properties).length && {
                  parameters: parameters as object as Schema,
                }),
              }),
            ),
          },
        ],
      }),
    },
  }),
  // Calls are recognised by their parts, not by the finish reason, since Gemini has no separate
  // reason for them. Thoughts are left out of the text but stay in `turn`, which must return as it
  // came.
  read({ candidates, promptFeedback }) {
    const { content, finishReason, finishMessage } = candidates?.[0] ?? {};
    const parts = content?.parts ?? [];
    return {
      text: joinedText(parts.filter(({ thought }) => !thought)) || finishMessage || '',
      isCut: String(finishReason) === 'MAX_TOKENS',
      isRefusal: !!promptFeedback?.blockReason || REFUSALS.includes(String(finishReason)),
      calls: parts.flatMap(({ functionCall: call }) =>
        call ? [{ id: call.id ?? '', name: call.name ?? '', args: call.args ?? {} }] : [],
      ),
      turn: parts,
    };
  },
};
