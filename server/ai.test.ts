/*
 * Drives the AI routes over HTTP against a server that each test starts for itself. People who
 * sign up get clients of their own, while `anybody` sends requests without signing up. The tests
 * that need a model set its environment variables before they start the server. In these clients
 * `post` gives the parsed body, and `send` the response itself, so refusals are checked through
 * `send`.
 */
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { MODEL_KEY } from '../dev/services/models';
import { serve } from '../tests/support/serve';

afterEach(() => vi.unstubAllEnvs());

/**
 * Has to be called inside a running test, because `onTestFinished` ties the server's end to that
 * test, even if an expectation fails.
 */
async function open() {
  const server = await serve();
  onTestFinished(server.stop);
  return server;
}

test('a conversation is stored for its person, and reaches their other devices once', async () => {
  const { signUp } = await open();
  const [ann, bob] = [await signUp('ann'), await signUp('bob')];
  const before = await ann.get('/sync/pull');
  const said = await ann.post('/ai/history', { role: 'user', content: 'Two eggs' });
  await ann.post('/ai/history', { role: 'assistant', content: 'Logged.' });
  const history = await ann.get('/ai/history');
  expect(history).toMatchObject([said, { role: 'assistant', content: 'Logged.' }]);
  // `created_at` names no time zone. Without the added `Z` it would be parsed as local time, and
  // the check would fail away from UTC.
  expect(Math.abs(Date.parse(`${said.created_at}Z`) - Date.now())).toBeLessThan(60_000);
  expect(await bob.get('/ai/history')).toEqual([]);

  const pull = (since: string) => ann.get(`/sync/pull?since=${encodeURIComponent(since)}`);
  const after = await pull(before.server_time);
  expect(after.chat_history).toEqual(history);
  // Each pull starts from the `server_time` of the one before, so messages already delivered don't
  // come again.
  expect((await pull(after.server_time)).chat_history).toEqual([]);
  await ann.del('/ai/history');
  expect(await ann.get('/ai/history')).toEqual([]);
  expect((await ann.send('POST', '/ai/history', { role: 'system', content: 'x' })).status).toBe(
    400,
  );
});

test('a model that is away is refused with a code, so that people read it in their language', async () => {
  vi.stubEnv('AI_PROVIDER', 'oai-compat');
  vi.stubEnv('AI_MODEL', 'llama');
  // Nothing is expected to listen on this local port, so the request fails without leaving the
  // machine.
  vi.stubEnv('AI_BASE_URL', 'http://127.0.0.1:9');
  const { anybody } = await open();
  const asked = { systemPrompt: 'Help.', messages: [{ role: 'user', content: 'Hello' }] };
  const answer = await anybody.send('POST', '/ai/chat', asked);
  expect(answer.status).toBe(502);
  expect(await answer.json()).toMatchObject({
    code: 'kivo.errors.silent',
    values: { host: '127.0.0.1:9' },
  });
});

test('the model’s calls go to the client, and their results back to the model', async () => {
  vi.stubEnv('AI_PROVIDER', 'gemini');
  vi.stubEnv('AI_API_KEY', MODEL_KEY);
  const { anybody } = await open();
  const parameters = { type: 'object', properties: {} };
  const asked = {
    systemPrompt: 'Help.',
    messages: [{ role: 'user', content: 'get_goals' }],
    tools: [{ name: 'get_goals', description: 'Goals.', parameters }],
  };
  const { toolCalls, assistantMessage } = await anybody.post('/ai/chat', asked);
  expect(toolCalls).toEqual([{ id: expect.any(String), name: 'get_goals', args: {} }]);

  // Repeats the conversation with the model's own message, then adds the results. Called with
  // none, it leaves the tool call unanswered, which the server refuses with 400.
  const answered = (...answers: object[]) => ({
    ...asked,
    messages: [...asked.messages, assistantMessage, ...answers],
  });
  const content = JSON.stringify(['2000 kcal']);
  const answer = { role: 'tool', tool_call_id: toolCalls[0].id, name: 'get_goals', content };
  expect((await anybody.post('/ai/chat', answered(answer))).text).toContain('2000 kcal');
  expect((await anybody.send('POST', '/ai/chat', answered())).status).toBe(400);
});
