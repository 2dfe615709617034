/*
 * Answers the chat interfaces of three providers, each in its own format, with replies that all
 * come from `think`. A handler checks the key first and then the request, where the `...Problem`
 * functions return the message for the first broken rule, or undefined. It then reduces the
 * request to the same five inputs (system, words, picture, tools and results) and translates the
 * returned text and calls back. Nothing is kept between requests, so a client must send the whole
 * conversation each time.
 */
import type {
  ContentBlock,
  Message,
  MessageCreateParamsNonStreaming,
} from '@anthropic-ai/sdk/resources/messages';
import type { Content, FunctionDeclaration, Part } from '@google/genai';
import { Hono } from 'hono';
import type {
  ChatCompletion,
  ChatCompletionContentPart,
  ChatCompletionCreateParamsNonStreaming,
} from 'openai/resources/chat/completions';
import { think } from './thinking';

/** The key that these stand-ins take. */
export const MODEL_KEY = 'model-key';

/**
 * Parts without a text drop out, because `flatMap` flattens the empty array away: `[{ text: 'a' },
 * {}, { text: 'b' }]` gives two lines, a and b.
 */
const textOf = (parts: readonly { text?: string }[]) =>
  parts.flatMap(({ text }) => text ?? []).join('\n');
/**
 * Brings the short form, a plain string, and the list form to one shape. An empty string still
 * becomes one block, so only null, undefined or an empty list count as no content.
 */
const blocksOf = <Block>(content: string | readonly Block[] | null | undefined) =>
  typeof content === 'string' ? [{ type: 'text' as const, text: content }] : (content ?? []);

type ClaudeMessages = MessageCreateParamsNonStreaming['messages'];

/**
 * An empty string as content passes the check for length, since it becomes one block, and is
 * refused by the check for whitespace after it.
 */
function claudeProblem(messages: ClaudeMessages): string | undefined {
  if (!messages?.length) return 'messages: at least one message is required';
  for (const [place, { content }] of messages.entries()) {
    const blocks = blocksOf(content);
    if (!blocks.length) return `messages.${place}: all messages must have non-empty content`;
    if (blocks.some((block) => block.type === 'text' && !block.text.trim()))
      return 'messages: text content blocks must contain non-whitespace text';
    // Only the message directly after this one may hold the answers. After the last message there
    // is none, so a conversation that ends with an open `tool_use` is refused.
    const answers = blocksOf(messages[place + 1]?.content).flatMap((block) =>
      block.type === 'tool_result' ? block.tool_use_id : [],
    );
    const open = blocks.find((block) => block.type === 'tool_use' && !answers.includes(block.id));
    // `find` does not narrow the type of the block, so the type is checked again to reach `id`.
    if (open?.type === 'tool_use')
      return `messages.${place}: \`tool_use\` ids were found without \`tool_result\` blocks immediately after: ${open.id}`;
  }
  return undefined;
}

/** The Messages API of Anthropic. */
export const anthropic = () =>
  new Hono().post('/v1/messages', async (c) => {
    const fail = (status: 400 | 401, type: string, message: string) =>
      c.json({ type: 'error', error: { type, message } }, status);
    if (c.req.header('x-api-key') !== MODEL_KEY)
      return fail(401, 'authentication_error', 'invalid x-api-key');
    // Browsers add `origin` to such requests by themselves, so this concerns calls from a page; a
    // server that sends no `origin` passes without the extra header.
    if (c.req.header('origin') && !c.req.header('anthropic-dangerous-direct-browser-access'))
      return fail(
        401,
        'authentication_error',
        "CORS requests must set 'anthropic-dangerous-direct-browser-access' header",
      );
    if (!c.req.header('anthropic-version'))
      return fail(400, 'invalid_request_error', 'anthropic-version: header is required');
    const asked: MessageCreateParamsNonStreaming = await c.req.json();
    const { model, max_tokens, messages, system, tools = [] } = asked;
    // Names the first missing field. A `max_tokens` of 0 counts as missing too.
    const missing = !model ? 'model' : !max_tokens && 'max_tokens';
    const problem = missing ? `${missing}: Field required` : claudeProblem(messages);
    if (problem) return fail(400, 'invalid_request_error', problem);

    // Only the last message feeds the words, the picture and the results. When it carries nothing
    // but tool results, `words` is empty.
    const last = blocksOf(messages.at(-1)?.content);
    const image = last.find((block) => block.type === 'image')?.source;
    const { text, calls } = await think({
      system: textOf(blocksOf(system)),
      words: textOf(last.filter((block) => block.type === 'text')),
      picture: image?.type === 'base64' ? image.data : undefined,
      tools: tools.flatMap((tool) => ('name' in tool ? (tool.name ?? []) : [])),
      results: last.flatMap((block) =>
        block.type === 'tool_result' ? textOf(blocksOf(block.content) as { text?: string }[]) : [],
      ),
    });
    // The text block is left out when there is no text, because `claudeProblem` refuses blank text
    // once the client sends this answer back. Ids contain the number of messages, so they differ
    // between turns as the conversation grows: the first call after three messages is `toolu_3_0`.
    const content = [
      ...(text ? [{ type: 'text', text, citations: null } as const] : []),
      ...calls.map(({ name, args }, place) => ({
        type: 'tool_use' as const,
        caller: { type: 'direct' as const },
        id: `toolu_${messages.length}_${place}`,
        name,
        input: args,
      })),
    ] satisfies ContentBlock[];
    return c.json({
      id: 'msg_1',
      type: 'message',
      role: 'assistant',
      model,
      content,
      stop_reason: calls.length ? 'tool_use' : 'end_turn',
      stop_sequence: null,
      usage: { input_tokens: 1, output_tokens: 1 } as Message['usage'],
    } satisfies Partial<Message>);
  });

type OpenAiMessages = ChatCompletionCreateParamsNonStreaming['messages'];

function openAiProblem(messages: OpenAiMessages): string | undefined {
  for (const [place, message] of messages.entries()) {
    if (message.role === 'user' && !blocksOf<ChatCompletionContentPart>(message.content).length)
      return `Invalid 'messages[${place}].content': expected something.`;
    // For the first message this is undefined, so a conversation cannot begin with a tool message.
    const before = messages[place - 1];
    // Several tool messages may follow one assistant message, so another tool message before this
    // one is fine as well.
    const isAnswer = before?.role === 'tool' || (before?.role === 'assistant' && before.tool_calls);
    if (message.role === 'tool' && !isAnswer)
      return "Invalid parameter: messages with role 'tool' must be a response to a preceding message with 'tool_calls'.";
    if (message.role !== 'assistant') continue;
    // Counted from the message after this one, and -1 if tool messages run to the end. With calls
    // at 1, answers at 2 and 3 and a user at 4, `next` is 2 and the slice goes from 2 up to, but
    // without, 4.
    const next = messages.slice(place + 1).findIndex(({ role }) => role !== 'tool');
    const answers = messages.slice(place + 1, next < 0 ? undefined : place + 1 + next);
    // The answers may come in any order, but each call needs one with its id.
    const open = message.tool_calls?.find(
      ({ id }) => !answers.some((one) => one.role === 'tool' && one.tool_call_id === id),
    );
    if (open)
      return `An assistant message with 'tool_calls' must be followed by tool messages responding to each 'tool_call_id'. The following tool_call_ids did not have response messages: ${open.id}`;
  }
  return undefined;
}

/** The Chat Completions of OpenAI, which many others offer too. */
export const openAi = () =>
  new Hono().post('/v1/chat/completions', async (c) => {
    const fail = (status: 400 | 401, message: string) =>
      c.json(
        { error: { message, type: 'invalid_request_error', param: null, code: null } },
        status,
      );
    if (c.req.header('authorization') !== `Bearer ${MODEL_KEY}`)
      return fail(401, 'Incorrect API key provided.');
    const asked: ChatCompletionCreateParamsNonStreaming = await c.req.json();
    const { model, messages, max_tokens, tools = [], reasoning_effort } = asked;
    if (!model) return fail(400, 'you must provide a model parameter');
    if (max_tokens)
      return fail(400, "Unsupported parameter: 'max_tokens'. Use 'max_completion_tokens' instead.");
    // Leaving `reasoning_effort` out is refused too for these models; it must be 'none'
    // explicitly.
    if (tools.length && /^gpt-(5\.6|6-luna)/.test(model) && reasoning_effort !== 'none')
      return fail(400, `Function tools with reasoning_effort are not supported for ${model}.`);
    const problem = openAiProblem(messages);
    if (problem) return fail(400, problem);

    // Tool results are messages of their own here, so the current turn starts at the last user
    // message. Its words and picture stay in view while results are added after it, unlike in
    // `anthropic`.
    const since = messages.findLastIndex(({ role }) => role === 'user');
    const last = blocksOf(messages[since]?.content as string | ChatCompletionContentPart[]);
    // The picture is expected as a data URL, of which the part after the comma is the data:
    // `data:image/png;base64,AAAA` gives `AAAA`. A URL without a comma gives no picture.
    const image = last.find((part) => part.type === 'image_url');
    const { text, calls } = await think({
      system: textOf(blocksOf(messages[0]?.content as string)),
      words: textOf(last.filter((part) => part.type === 'text')),
      picture: image?.type === 'image_url' ? image.image_url.url.split(',')[1] : undefined,
      tools: tools.flatMap((tool) => (tool.type === 'function' ? tool.function.name : [])),
      results: messages
        .slice(since)
        .flatMap((message) => (message.role === 'tool' ? String(message.content) : [])),
    });
    // The arguments travel as a JSON string here, while the other two interfaces send them as an
    // object.
    const tool_calls = calls.map(({ name, args }, place) => ({
      id: `call_${messages.length}_${place}`,
      type: 'function' as const,
      function: { name, arguments: JSON.stringify(args) },
    }));
    // Without calls, `calls.length` is 0, and spreading 0 adds nothing, so `tool_calls` is absent
    // instead of an empty list.
    const message = {
      role: 'assistant' as const,
      content: text || null,
      refusal: null,
      ...(calls.length && { tool_calls }),
    };
    const finish_reason = calls.length ? 'tool_calls' : 'stop';
    return c.json({
      id: 'chatcmpl-1',
      object: 'chat.completion',
      created: 0,
      model,
      choices: [{ index: 0, message, finish_reason, logprobs: null }],
    } satisfies ChatCompletion);
  });

interface GeminiAsked {
  systemInstruction?: Content;
  contents: Content[];
  tools?: { functionDeclarations: FunctionDeclaration[] }[];
}

function geminiProblem(model: string, { contents, tools = [] }: GeminiAsked): string | undefined {
  const offered = tools.flatMap(({ functionDeclarations }) => functionDeclarations);
  // A function may leave `parameters` out altogether, but if it has them, they need at least one
  // property.
  const hollow = offered.findIndex(
    ({ parameters }) => parameters && !Object.keys(parameters.properties ?? {}).length,
  );
  if (hollow >= 0)
    return `* GenerateContentRequest.tools[0].function_declarations[${hollow}].parameters.properties: should be non-empty for OBJECT type`;
  for (const [place, { parts = [] }] of contents.entries()) {
    const where = `contents[${place}].parts`;
    if (!parts.length || parts.some(({ text }) => text === ''))
      return `* GenerateContentRequest.${where}[0].data: required oneof field 'data' must have one initialized field`;
    // A response has to be a plain object; a string, a list or null is refused.
    const odd = parts.find(({ functionResponse: one }) => one && !isRecord(one.response));
    if (odd)
      return `Invalid value at '${where}[0].function_response.response' (type.googleapis.com/google.protobuf.Struct)`;
    // Only the first call in a message is checked for its signature, and only for models whose
    // name begins with `gemini-3`.
    const called = parts.find(({ functionCall }) => functionCall);
    if (/^gemini-3/.test(model) && called && !called.thoughtSignature)
      return 'Function call is missing a thought_signature in functionCall parts.';
    // The counts must match in both directions: calls without responses in the next message are
    // refused, and so are responses after a message without calls. Calls in the last message thus
    // fail.
    const answers = contents[place + 1]?.parts?.filter((part) => part.functionResponse) ?? [];
    if (parts.filter((part) => part.functionCall).length !== answers.length)
      return 'Please ensure that the number of function response parts is equal to the number of function call parts of the function call turn.';
  }
  return undefined;
}
/**
 * `typeof` says 'object' for null and for lists too, so both are excluded separately.
 */
const isRecord = (value: unknown) =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

/** The Generative Language API of Google. */
export const gemini = () =>
  new Hono().post('/v1beta/models/:call', async (c) => {
    const fail = (code: 400 | 404, status: string, message: string) =>
      c.json({ error: { code, message, status } }, code);
    // The header wins over the query, so a wrong header is refused even if `key` is right.
    if ((c.req.header('x-goog-api-key') ?? c.req.query('key')) !== MODEL_KEY)
      return fail(400, 'INVALID_ARGUMENT', 'API key not valid. Please pass a valid API key.');
    // Model and method share one path segment: `gemini-x:generateContent` splits into `gemini-x`
    // and `generateContent`.
    const [model, method] = c.req.param('call').split(':');
    if (method !== 'generateContent')
      return fail(404, 'NOT_FOUND', `models/${model} is not found for API version v1beta`);
    const asked: GeminiAsked = await c.req.json();
    const problem = geminiProblem(model!, asked);
    if (problem) return fail(400, 'INVALID_ARGUMENT', problem);

    const last = asked.contents.at(-1)?.parts ?? [];
    const { text, calls } = await think({
      system: textOf(asked.systemInstruction?.parts ?? []),
      words: textOf(last),
      picture: last.find(({ inlineData }) => inlineData)?.inlineData?.data,
      tools: (asked.tools ?? []).flatMap(({ functionDeclarations: offered }) =>
        offered.flatMap(({ name }) => name ?? []),
      ),
      results: last.flatMap(({ functionResponse: answer }) =>
        answer ? JSON.stringify(answer.response) : [],
      ),
    });
    // Any text is dropped when there are calls. Each call carries a signature, so that a client
    // which sends the parts back unchanged passes the check in `geminiProblem`.
    const parts: Part[] = calls.length
      ? calls.map((functionCall) => ({ functionCall, thoughtSignature: 'c2lnbmVk' }))
      : [{ text }];
    // `finishReason` is the same with and without calls, so a client has to look for
    // `functionCall` in the parts.
    return c.json({ candidates: [{ content: { role: 'model', parts }, finishReason: 'STOP' }] });
  });
