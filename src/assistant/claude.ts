/*
 * Translates between the assistant's own questions and replies and Claude's message format. `call`
 * describes a request without sending it, and `read` turns the answer into text, flags and tool
 * calls. The blocks that `read` returns as `turn` come back in the rounds of the next question,
 * where `roundOf` sends them on unchanged.
 */
import type {
  Base64ImageSource,
  ContentBlock,
  Message as Answer,
  MessageCreateParamsNonStreaming,
  MessageParam,
  Tool,
} from '@anthropic-ai/sdk/resources/messages';
import { CLAUDE_MODELS } from './models';
import {
  joinedText,
  MOST_TOKENS,
  type ModelMessage,
  type ModelProvider,
  type Round,
} from './question';

const messageOf = ({ role, text, picture }: ModelMessage): MessageParam => ({
  role,
  content: picture
    ? [
        {
          type: 'image',
          source: {
            type: 'base64',
            media_type: picture.mimeType as Base64ImageSource['media_type'],
            data: picture.base64,
          },
        },
        { type: 'text', text },
      ]
    : text,
});

/**
 * Both messages are built together because the API wants the results right after the turn that
 * made the calls, each matched by its id.
 */
const roundOf = ({ turn, results }: Round): MessageParam[] => [
  { role: 'assistant', content: turn as ContentBlock[] },
  {
    role: 'user',
    content: results.map(({ call, result }) => ({
      type: 'tool_result',
      tool_use_id: call.id,
      content: JSON.stringify(result),
    })),
  },
];

/** The Messages API of Anthropic. */
export const claude: ModelProvider<Partial<Answer>> = {
  name: 'Claude API',
  // Without tools, the spread value is 0, which adds nothing, so the body has no `tools` key at
  // all.
  call: ({ apiKey, model }, { system, messages, tools = [], rounds = [] }, { anthropic }) => ({
    url: `${anthropic}/v1/messages`,
    headers: {
      'x-api-key': apiKey,
      'anthropic-version': '2023-06-01',
      'anthropic-dangerous-direct-browser-access': 'true',
    },
    body: {
      model: model || CLAUDE_MODELS.usual,
      max_tokens: MOST_TOKENS,
      system,
      messages: [...messages.map(messageOf), ...rounds.flatMap(roundOf)],
      ...(tools.length && {
        tools: tools.map(({ name, description, parameters }): Tool => ({
          name,
          description,
          input_schema: { ...parameters },
        })),
      }),
    } satisfies MessageCreateParamsNonStreaming,
  }),
  read({ content = [], stop_reason, stop_details }) {
    // Only a stop for tools yields calls. An answer that ends at `max_tokens` may hold an
    // unfinished `tool_use` block, which must not run.
    const blocks = stop_reason === 'tool_use' ? content : [];
    return {
      text:
        joinedText(content.filter((block) => block.type === 'text')) ||
        stop_details?.explanation ||
        '',
      isCut: stop_reason === 'max_tokens',
      isRefusal: stop_reason === 'refusal',
      calls: blocks.flatMap((block) =>
        block.type === 'tool_use'
          ? [{ id: block.id, name: block.name, args: block.input as Record<string, unknown> }]
          : [],
      ),
      turn: content,
    };
  },
};
