/*
 * Sends questions through `chatWithProvider` to local services that imitate the providers, and
 * checks the replies, the errors and the tool loop. All tests share one set of services and one
 * `faults` object, which records requests and can replace the answer of a route. A replaced answer
 * is undone with `heal`, which has to run before another test uses that route.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { serveServices } from '../../dev/services';
import { MODEL_KEY } from '../../dev/services/models';
import { Faults } from '../../tests/support/faults';
import { photoOfLabel } from '../../tests/photos';
import { converse } from './converse';
import { chatWithProvider, type ModelAccess, type ModelMessage } from './model-providers';
import type { Question, ToolCall, ToolOffer } from './question';

const faults = new Faults();
let services: Awaited<ReturnType<typeof serveServices>>;
let message: ModelMessage;
beforeAll(async () => {
  services = await serveServices(0, faults);
  // The photo is made from `[1]`, and the tests expect exactly that as the answer, which shows
  // that the picture got through in each provider's format.
  const picture = { mimeType: 'image/jpeg', base64: (await photoOfLabel([1])).toString('base64') };
  message = { role: 'user', text: 'What does it say?', picture };
});
afterAll(() => services.close());

/**
 * The defaults are Claude with a valid key. `access` is spread last, so even an empty string
 * replaces a default, as `{ apiKey: '' }` does to test a missing key.
 */
const askFor = (access: Partial<ModelAccess>, question: Question) =>
  chatWithProvider(
    { provider: 'claude', apiKey: MODEL_KEY, model: '', baseUrl: '', ...access },
    question,
    services.addresses,
  );
const ask = async (access: Partial<ModelAccess>) =>
  (await askFor(access, { system: 'Read.', messages: [message] })).text;

// The columns are the provider, the model in the settings and the model that is asked for. Empty
// names show the defaults, and some names are exchanged: `gemini-2.0-flash` leads to
// `gemini-3.8-flash`.
test.each([
  ['claude', 'gpt-5.6', 'gpt-5.6'],
  ['claude', '', 'claude-haiku-5-5'],
  ['openai', 'gpt-5.6', 'gpt-5.6-sol'],
  ['openai', '', 'gpt-5.6-luna'],
  ['oai-compat', 'mine', 'mine'],
  ['gemini', 'gemini-2.0-flash', 'gemini-3.8-flash'],
  ['gemini', 'gemini-3-pro-preview', 'gemini-3.1-pro-preview'],
])('%s sees the picture; its model "%s" is %s', async (provider, model, asked) => {
  const baseUrl = services.addresses.openAi;
  expect(await ask({ provider, model, baseUrl })).toBe('[1]');
  // The whole recorded request is searched as text, because Gemini gets the model in the address
  // and the others get it in the body.
  expect(JSON.stringify(faults.requests.at(-1))).toContain(asked);
});

// The provider appends `/v1/chat/completions` itself, so these endings must be gone before that,
// or the path would hold `/v1` or a slash twice.
test.each(['//', '/v1', '/v1/'])('the address of a model may end with "%s"', async (end) => {
  const baseUrl = services.addresses.openAi + end;
  expect(await ask({ provider: 'oai-compat', model: 'mine', baseUrl })).toBe('[1]');
});

// The first four rows fail because of the settings, the last three because the service rejects the
// key and its own message is passed on.
test.each([
  [{ apiKey: '' }, 'No API key configured. Add one in Settings → AI Assistant.'],
  [{ provider: 'other' }, 'Unknown AI provider: other'],
  [{ provider: 'oai-compat' }, /needs a Base URL\. Set one/],
  [{ provider: 'oai-compat', baseUrl: 'http://x' }, /needs a model name\. Set one/],
  [{ apiKey: 'wrong' }, 'invalid x-api-key'],
  [{ provider: 'openai', apiKey: 'wrong' }, 'Incorrect API key provided.'],
  [{ provider: 'gemini', apiKey: 'wrong' }, /API key not valid/],
])('a model with %j fails, and the error says why', (access, message) =>
  expect(ask(access)).rejects.toThrow(message),
);

// A web page has no message to quote, so the error is made of the provider's `name` and the
// status.
test('if a model’s service sends a web page, the error names its status', async () => {
  const heal = faults.answer('POST /anthropic/v1/messages', 502, '<h1>Bad gateway</h1>');
  await expect(ask({})).rejects.toThrow('Claude API error 502');
  heal();
});

// The words of a refusal may stand in the content, in `stop_details` or in `refusal`. With words,
// the reply resolves normally; the refusals without words are tested below.
test.each([
  [
    'claude',
    '/anthropic/v1/messages',
    { content: [{ type: 'text', text: 'No.' }], stop_reason: 'refusal' },
    'No.',
    false,
  ],
  [
    'claude',
    '/anthropic/v1/messages',
    {
      content: [],
      stop_reason: 'refusal',
      stop_details: { type: 'refusal', category: null, explanation: 'Not that.' },
    },
    'Not that.',
    false,
  ],
  [
    'claude',
    '/anthropic/v1/messages',
    { content: [{ type: 'text', text: 'Yes, but' }], stop_reason: 'max_tokens' },
    'Yes, but',
    true,
  ],
  [
    'openai',
    '/openai/v1/chat/completions',
    { choices: [{ message: { content: null, refusal: 'No.' }, finish_reason: 'stop' }] },
    'No.',
    false,
  ],
  [
    'openai',
    '/openai/v1/chat/completions',
    { choices: [{ message: { content: 'Yes, but' }, finish_reason: 'length' }] },
    'Yes, but',
    true,
  ],
])(
  '%s: a refusal is shown, and a cut-off answer is recognised',
  async (provider, path, sent, text, isCut) => {
    // `saying` is declared further down, which works because the tests run only after the whole
    // module has been evaluated.
    const heal = faults.answer(`POST ${path}`, 200, JSON.stringify(sent));
    expect(await askFor({ provider }, saying('Hi'))).toMatchObject({ text, isCut });
    heal();
  },
);

// No text can be found in these answers, so they must reject instead of showing an empty reply.
// The two Gemini rows cover a blocked prompt without candidates and a candidate without content.
test.each([
  ['claude', '/anthropic/v1/messages', { content: [], stop_reason: 'refusal' }],
  [
    'openai',
    '/openai/v1/chat/completions',
    { choices: [{ message: { content: null }, finish_reason: 'content_filter' }] },
  ],
  [
    'gemini',
    '/gemini/v1beta/models/:call',
    { promptFeedback: { blockReason: 'PROHIBITED_CONTENT' } },
  ],
  ['gemini', '/gemini/v1beta/models/:call', { candidates: [{ finishReason: 'SAFETY' }] }],
])('%s refuses without a reason', async (provider, path, sent) => {
  const heal = faults.answer(`POST ${path}`, 200, JSON.stringify(sent));
  await expect(askFor({ provider }, saying('Hi'))).rejects.toThrow('refuses to answer');
  heal();
});

test('an unreachable model and an interrupted answer are each explained in a sentence', async () => {
  // Nothing is expected to listen on this port. The same failure is explained differently for an
  // address from the settings and for a provider's own service, so the keys of the sentences are
  // compared.
  const local = { provider: 'oai-compat', model: 'mine', baseUrl: 'http://127.0.0.1:9' };
  await expect(ask(local)).rejects.toMatchObject({ said: { key: 'kivo.errors.silent' } });
  const away = { ...services.addresses, anthropic: 'http://127.0.0.1:9' };
  const claude = { provider: 'claude', apiKey: MODEL_KEY, model: '', baseUrl: '' };
  await expect(chatWithProvider(claude, saying('Hi'), away)).rejects.toMatchObject({
    said: { key: 'kivo.errors.unreachable' },
  });
  // The status is 200 but the JSON ends in the middle, so the failure shows only when the body is
  // parsed.
  const heal = faults.answer('POST /anthropic/v1/messages', 200, '{"content":[{"type":"te');
  await expect(ask({})).rejects.toThrow('The answer of Claude API broke off.');
  heal();
});

/**
 * Without `properties` the offer has no parameters, as with `get_goals`, which covers the case in
 * which Gemini must not get an empty list.
 */
const offer = (name: string, properties = {}): ToolOffer => ({
  name,
  description: 'Looks it up.',
  parameters: { type: 'object', properties },
});
const tools = [offer('get_day', { date: { type: 'string' } }), offer('get_goals')];
const saying = (text: string): Question => ({
  system: 'Help.',
  tools,
  messages: [{ role: 'user', text }],
});

// Goes through the whole loop: the model calls both tools, the results are sent back, and the
// final answer quotes them. One result is a list, which Gemini accepts only inside an object.
test.each(['claude', 'openai', 'gemini'])('%s hears what its calls came to', async (provider) => {
  const called: unknown[] = [];
  async function run({ name, args }: ToolCall) {
    called.push([name, args]);
    return name === 'get_goals' ? ['a list'] : { items: 3 };
  }
  const question = saying('get_goals and get_day {"date":"{today}"}, please');
  const { text: answer } = await converse(question, (one) => askFor({ provider }, one), run);
  expect(called).toEqual([
    ['get_goals', {}],
    ['get_day', { date: '{today}' }],
  ]);
  // A dot doesn't match a line break, so the results must stand on separate lines, in the order of
  // the calls.
  expect(answer).toMatch(/a list.*\n.*"items":3/);
});

// Each round makes one call, so five runs mean that `converse` used up its `MOST_ROUNDS` and then
// threw without asking a sixth time.
test('a model that never stops calling tools is stopped', async () => {
  const run = vi.fn(async () => ({}));
  const call = { id: '1', name: 'get_goals', args: {} };
  const restless = async () => ({ text: '', calls: [call], turn: null });
  await expect(converse(saying('Hi'), restless, run)).rejects.toThrow('Too many tool call rounds');
  expect(run).toHaveBeenCalledTimes(5);
});
