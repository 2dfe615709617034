/*
 * Builds requests for the Chat Completions format and reads its answers. Unlike the Claude format,
 * it puts the system prompt first among the messages, gives each tool result a message of its own,
 * and carries arguments as JSON text. The message that `read` returns as `turn` is sent back whole
 * in the next question's rounds, because it holds the calls that the results refer to.
 */
import type {
  ChatCompletion,
  ChatCompletionCreateParamsNonStreaming,
  ChatCompletionMessage,
  ChatCompletionMessageParam,
} from 'openai/resources/chat/completions';
import { MOST_TOKENS, type ModelMessage, type ModelProvider, type Round } from './question';

/** Returns a message in the form that most model servers accept, including our own. */
export const openAiMessage = ({ role, text, picture }: ModelMessage) =>
  ({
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
  }) as ChatCompletionMessageParam;

/**
 * Each call id needs its own `tool` message after the turn, so a round with two calls becomes
 * three messages.
 */
const roundOf = ({ turn, results }: Round): ChatCompletionMessageParam[] => [
  turn as ChatCompletionMessage,
  ...results.map(({ call, result }) => ({
    role: 'tool' as const,
    tool_call_id: call.id,
    content: JSON.stringify(result),
  })),
];

/** These models accept tools only without reasoning. */
const THINKERS = /^(gpt-5\.6|gpt-6-luna)(-|$)/;

/** The Chat Completions interface of OpenAI, which many others offer, too. */
export const compatible: ModelProvider<Partial<ChatCompletion>> = {
  name: 'AI API',
  // The path is appended here, so `baseUrl` must arrive without a slash or `/v1` at its end.
  call({ apiKey, model, baseUrl }, { system, messages, tools = [], rounds = [] }, { openAi }) {
    // An exact comparison, which decides the name of the token limit and whether
    // `reasoning_effort` may be sent. For example, `gpt-5.6-luna` with tools gets `none` at
    // OpenAI's own address, but no such field elsewhere or without tools.
    const isOriginal = baseUrl === openAi;
    return {
      url: `${baseUrl}/v1/chat/completions`,
      headers: { Accept: 'application/json', ...(apiKey && { Authorization: `Bearer ${apiKey}` }) },
      body: {
        model,
        messages: [
          { role: 'system', content: system },
          ...messages.map(openAiMessage),
          ...rounds.flatMap(roundOf),
        ],
        stream: false,
        [isOriginal ? 'max_completion_tokens' : 'max_tokens']: MOST_TOKENS,
        ...(tools.length && {
          tools: tools.map(({ parameters, ...tool }) => ({
            type: 'function' as const,
            function: { ...tool, parameters: { ...parameters } },
          })),
          ...(isOriginal && THINKERS.test(model) && { reasoning_effort: 'none' as const }),
        }),
      } satisfies ChatCompletionCreateParamsNonStreaming,
    };
  },
  // An answer without choices gives empty text, no calls and an undefined `turn`. Empty arguments
  // count as `{}`, while text that isn't JSON makes this throw.
  read({ choices }) {
    const { message: turn, finish_reason } = choices?.[0] ?? {};
    return {
      text: turn?.content || turn?.refusal || '',
      isCut: finish_reason === 'length',
      isRefusal: finish_reason === 'content_filter',
      calls: (turn?.tool_calls ?? []).flatMap((call) =>
        call.type === 'custom'
          ? []
          : [
              {
                id: call.id,
                name: call.function.name,
                args: JSON.parse(call.function.arguments || '{}'),
              },
            ],
      ),
      turn,
    };
  },
};
