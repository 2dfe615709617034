import { readFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { Hono } from 'hono';
import { prepareZXingModule, readBarcodes } from 'zxing-wasm/reader';

/** The key that these stand-ins take. */
export const MODEL_KEY = 'model-key';

const wasm = fileURLToPath(import.meta.resolve('zxing-wasm/reader/zxing_reader.wasm'));
let isReady = false;

/** What a QR code in the picture says: so nothing but the whole picture gets the right answer. */
async function readPicture(base64: string | undefined): Promise<string> {
  if (!base64) return 'I see no picture.';
  if (!isReady) prepareZXingModule({ overrides: { wasmBinary: readFileSync(wasm).buffer } });
  isReady = true;
  const [code] = await readBarcodes(Buffer.from(base64, 'base64'), {
    formats: ['QRCode'],
    maxNumberOfSymbols: 1,
  });
  return code?.text ?? 'I see no code in this picture.';
}

type Json = Record<string, unknown>;
interface Part {
  type?: string;
  source?: { data?: string };
  image_url?: { url?: string };
  inlineData?: { data?: string };
}
const partsOf = (messages: unknown, field: string): Part[] =>
  [messages].flat().flatMap((message) => (message as Record<string, Part[]>)?.[field] ?? []);

/** The Messages API of Anthropic. */
export const anthropic = () =>
  new Hono().post('/v1/messages', async (c) => {
    const fail = (status: 400 | 401, type: string, message: string) =>
      c.json({ type: 'error', error: { type, message } }, status);
    if (c.req.header('x-api-key') !== MODEL_KEY)
      return fail(401, 'authentication_error', 'invalid x-api-key');
    if (!c.req.header('anthropic-version'))
      return fail(400, 'invalid_request_error', 'anthropic-version: header is required');
    const { model, max_tokens, messages }: Json = await c.req.json();
    if (!model || !max_tokens)
      return fail(
        400,
        'invalid_request_error',
        `${model ? 'max_tokens' : 'model'}: Field required`,
      );
    const picture = partsOf(messages, 'content').find(({ type }) => type === 'image');
    return c.json({
      ...{ id: 'msg_1', type: 'message', role: 'assistant', model },
      content: [{ type: 'text', text: await readPicture(picture?.source?.data) }],
      ...{ stop_reason: 'end_turn', stop_sequence: null },
      usage: { input_tokens: 1, output_tokens: 1 },
    });
  });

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
    const { model, messages, max_tokens }: Json = await c.req.json();
    if (!model) return fail(400, 'you must provide a model parameter');
    if (max_tokens)
      return fail(400, "Unsupported parameter: 'max_tokens'. Use 'max_completion_tokens' instead.");
    const picture = partsOf(messages, 'content').find(({ type }) => type === 'image_url');
    const content = await readPicture(picture?.image_url?.url?.split(',')[1]);
    return c.json({
      ...{ id: 'chatcmpl-1', object: 'chat.completion', created: 0, model },
      choices: [{ index: 0, message: { role: 'assistant', content }, finish_reason: 'stop' }],
    });
  });

/** The Generative Language API of Google. */
export const gemini = () =>
  new Hono().post('/v1beta/models/:call', async (c) => {
    const fail = (code: 400 | 404, status: string, message: string) =>
      c.json({ error: { code, message, status } }, code);
    if ((c.req.header('x-goog-api-key') ?? c.req.query('key')) !== MODEL_KEY)
      return fail(400, 'INVALID_ARGUMENT', 'API key not valid. Please pass a valid API key.');
    const [model, method] = c.req.param('call').split(':');
    if (method !== 'generateContent')
      return fail(404, 'NOT_FOUND', `models/${model} is not found for API version v1beta`);
    const { contents }: Json = await c.req.json();
    const picture = partsOf(contents, 'parts').find(({ inlineData }) => inlineData);
    const text = await readPicture(picture?.inlineData?.data);
    return c.json({
      candidates: [{ content: { role: 'model', parts: [{ text }] }, finishReason: 'STOP' }],
    });
  });
