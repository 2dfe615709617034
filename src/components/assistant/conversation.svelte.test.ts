/*
 * Drives a `Conversation` against a test server and checks that the chat, the stored history and
 * the diary agree when requests are lost, held back or refused. `open()` starts the browser, loads
 * the app's modules and follows a new conversation until the test ends. `shown()` reads the chat's
 * side and `stored()` the server's, and `inStep()` waits until both are equal. Faults are set just
 * before the request they are meant for, so the order of lines within a test matters.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { pause } from '@/platform/pause';
import { startBrowser } from '../../../tests/support/signed-in';
import { MODEL_KEY } from '../../../dev/services/models';

// Set before each test, because `open()` starts the browser and its server only within the test.
beforeEach(() => {
  vi.stubEnv('AI_API_KEY', MODEL_KEY);
  vi.stubEnv('AI_PROVIDER', 'claude');
});
afterEach(() => vi.unstubAllEnvs());

/** Opens the chat for Ann, on a server whose model logs what a message asks for. */
async function open(before: () => void = () => {}) {
  // The app's modules are imported after this. Static imports would evaluate them before the
  // browser is set up.
  const browser = await startBrowser();
  const { envLocks } = await import('@/app/settings');
  const { localDateStr } = await import('@/domain/dates');
  const { Conversation } = await import('./conversation.svelte');
  envLocks.update((locks) => ({ ...locks, ai: true }));
  // Runs before the conversation exists, so that it finds what a test has put into the storage.
  before();
  const chat = new Conversation();
  chat.isOpen = true;
  onTestFinished(chat.follow());
  const { ann } = browser;
  const shown = () => chat.messages.map(({ content }) => content);
  const stored = async (): Promise<string[]> =>
    (await ann.get('/ai/history')).map(({ content }: { content: string }) => content);
  // Messages are sent to the server in the background, so the two sides may differ for a moment
  // after `ask()`.
  const inStep = () => vi.waitFor(async () => expect(await stored()).toEqual(shown()));
  const today = localDateStr(new Date());
  const logged = async (): Promise<object[]> => (await ann.get(`/diary/${today}`)).items ?? [];
  // Waits only until the turn is over. The answer may have failed by then, and the messages may
  // not be stored yet.
  async function ask(words: string) {
    expect(chat.ask(words)).toBe(true);
    await vi.waitFor(() => expect(chat.isSending).toBe(false));
  }
  return { ...browser, chat, shown, stored, inStep, logged, ask };
}

test('each message is stored once and in order, even if answers are lost', async () => {
  const { chat, ask, faults, ann, stored, shown, inStep } = await open();
  // The message is stored, but the chat doesn't learn of it and has to find out before it sends
  // anything again.
  faults.loseAnswer('POST /api/ai/history', 1);
  await ask('Hi');
  // The same words on purpose: a real second question must not be taken for a repeat of the first.
  // Two questions and two answers make four messages.
  await ask('Hi');
  await inStep();
  expect(await stored()).toHaveLength(4);

  await ann.post('/ai/history', { role: 'user', content: 'From the phone' });
  chat.refresh();
  await vi.waitFor(() => expect(shown().at(-1)).toBe('From the phone'));
  await ann.call('DELETE', '/ai/history');
  chat.refresh();
  await vi.waitFor(() => expect(shown()).toEqual([]));
});

test('after a sync, a closed chat is read again only if a message hasn’t arrived', async () => {
  const { chat, ask, faults, requests, stored, shown, inStep } = await open();
  const { tellNews } = await import('@/app/news');
  const reads = () => requests('GET /api/ai/history').length;
  const sync = () => tellNews('zv:sync-complete', { days: [] });
  await ask('Hi');
  await inStep();
  chat.isOpen = false;
  const before = reads();
  sync();
  // Leaves time for an unwanted read, which would otherwise come after the check.
  await pause(200);
  expect(reads()).toBe(before);
  chat.isOpen = true;
  sync();
  await vi.waitFor(() => expect(reads()).toBe(before + 1));

  chat.isOpen = false;
  // Two refusals leave the history unsure, so that a sync reads it even though the chat is closed.
  faults.answer('POST /api/ai/history', 503, { error: 'Not now' }, 2);
  await ask('Hello?');
  await vi.waitFor(async () => {
    // Repeated with each attempt, since one sync may still meet a refusal.
    sync();
    expect(await stored()).toEqual(shown());
  });
});

test('messages of an earlier version are sent to the server, and then deleted here', async () => {
  const old = ['One', 'Two', 'Three'].map((content) => ({ role: 'user', content }));
  const key = 'hv:aiChatHistory';
  const { faults, chat, ann, inStep, shown } = await open(() =>
    localStorage.setItem(key, JSON.stringify(old)),
  );
  faults.loseAnswer('POST /api/ai/history', 1);
  // The first message has arrived, but its answer was lost. Until all three are on the server, the
  // old copy must stay on the device.
  await vi.waitFor(async () => expect(await ann.get('/ai/history')).toHaveLength(1));
  expect([shown(), localStorage.getItem(key)]).toEqual([
    ['One', 'Two', 'Three'],
    expect.anything(),
  ]);
  chat.refresh();
  await inStep();
  // Still three, so the message whose answer was lost wasn't added a second time.
  expect(shown()).toHaveLength(3);
  await vi.waitFor(() => expect(localStorage.getItem(key)).toBeNull());
});

test('if the chat is cleared during an answer, the answer is not shown, stored or logged', async () => {
  const { chat, faults, logged, stored, ask, inStep } = await open();
  const letGo = faults.hold('POST /anthropic/v1/messages');
  chat.ask('log_quick_calories {"kcal":300}');
  // Clears only once the request has reached the model, so that an answer is really under way.
  await vi.waitFor(() => expect(faults.requests.at(-1)?.path).toContain('/anthropic/'));
  chat.clear();
  expect([chat.isSending, chat.messages]).toEqual([false, []]);
  letGo();
  // A whole further turn gives the late answer time to show up. If it had been stored, 'Hello?'
  // wouldn't be the first message.
  await ask('Hello?');
  await inStep();
  expect([(await stored())[0], await logged()]).toEqual(['Hello?', []]);
});

test('a chat that was cleared without the server stays cleared after a reload', async () => {
  const { chat, faults, stored, ask, inStep } = await open();
  await ask('Between us');
  await inStep();
  // Without a count the refusal lasts until `faults.clear()`, so the question and its answer stay
  // on the server.
  faults.answer('DELETE /api/ai/history', 503, { error: 'Not now' });
  chat.clear();
  await vi.waitFor(() => expect(faults.requests.at(-1)?.method).toBe('DELETE'));
  expect(await stored()).toHaveLength(2);
  faults.clear();
  const { Conversation } = await import('./conversation.svelte');
  // Stands for the reload: a new conversation knows only what is on the device and the server, and
  // still has to complete the deletion.
  const reloaded = new Conversation();
  onTestFinished(reloaded.follow());
  await vi.waitFor(async () => expect(await stored()).toEqual([]));
  expect(reloaded.messages).toEqual([]);
});

test('the chat shows what was logged, even if the answer fails afterwards', async () => {
  const { chat, faults, logged, ask, shown, inStep } = await open();
  faults.answer('POST /api/ai/chat', 502, { error: 'Overloaded' }, 1);
  await ask('log_quick_calories {"kcal":300}');
  expect([shown(), chat.canRetry]).toEqual([['log_quick_calories {"kcal":300}'], true]);

  // Holding the diary's request makes room to let the model fail after it has asked for the entry.
  // Set earlier, the fault would prevent the entry; set later, the model might already have
  // answered.
  const save = faults.hold('PUT /api/diary/:date');
  chat.retry();
  await vi.waitFor(() => expect(faults.requests.at(-1)?.method).toBe('PUT'));
  faults.answer('POST /api/ai/chat', 502, { error: 'Overloaded' });
  save();
  await vi.waitFor(() => expect(chat.isSending).toBe(false));
  expect(shown().at(-1)).toBe('✓ Logged 300 kcal to Snacks');
  // If the person could ask again, the same food would be logged twice.
  expect([await logged(), chat.canRetry]).toEqual([[expect.anything()], false]);
  await inStep();
});

test('a card saves once, however often it is tapped, and a second try creates no second food', async () => {
  const { chat, faults, ann, logged, ask } = await open();
  await ask('propose_food {"name":"Stew","portion":350,"nutrition":{"calories":410}}');
  const { keepAndLogFood } = await import('./cards/save');
  const card = chat.card!;
  const { proposal } = card;
  if (proposal.kind !== 'food') throw new Error('No food was proposed.');
  const tap = () => card.save(() => keepAndLogFood(proposal, 1));
  // The food is created before this request fails, so the next try has to reuse it.
  faults.answer('PUT /api/diary/:date', 400, { error: 'Not now' }, 1);
  await tap();
  expect([card.outcome, await logged()]).toEqual(['', []]);
  // Two taps at once, of which only one may save.
  await Promise.all([tap(), tap()]);
  expect(card.outcome).toBe('Saved Stew to your foods + logged to Lunch');
  expect(await ann.get('/foods')).toHaveLength(1);
  expect(await logged()).toMatchObject([{ name: 'Stew', meal: 1, portion: 350 }]);
  // The next question removes a card that has been decided.
  await ask('Thanks');
  expect(chat.card).toBeUndefined();
});
