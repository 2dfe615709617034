/*
 * Runs whole assistant turns against a simulated server and simulated model services, and checks
 * that the tool's answer, the chat lines and the stored diary agree. `open` starts a signed-in
 * browser and returns helpers: `say` asks a question, `call` makes the model use one tool, and
 * `logged` reads today's entries back from the server. Tests bring about failures through `faults`
 * and change settings directly. The last test does without `open` and runs the reading tools on a
 * phone that has no server.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { startBrowser } from '../../tests/support/signed-in';
import { startPhone } from '../../dev/phone/in-process';
import { openWindowOn } from '../../dev/phone/window';
import { MODEL_KEY } from '../../dev/services/models';
import type { Turn } from './turn';

// Set before each test because `open` starts the server side afterwards; a test that wants another
// provider has to stub it before calling `open`.
beforeEach(() => {
  vi.stubEnv('AI_API_KEY', MODEL_KEY);
  vi.stubEnv('AI_PROVIDER', 'claude');
});
afterEach(() => vi.unstubAllEnvs());

/** Ann talks to the model of her server, which does what it is told. */
async function open() {
  const browser = await startBrowser();
  // The app's modules are imported only after the browser has started, so whatever they do on
  // loading finds it in place.
  const { envLocks, settings } = await import('@/app/settings');
  const { answerTurn } = await import('./turn');
  const { todaysDate } = await import('./today');
  envLocks.update((locks) => ({ ...locks, ai: true }));
  const written: string[] = [];
  const proposals: unknown[] = [];
  // A greeting and a blank user message come before each question, so every test also covers a
  // history with such messages. `more` is spread last and can replace the signal, a callback or
  // `hasProposal`.
  const say = (text: string, more: Partial<Turn> = {}) =>
    answerTurn({
      messages: [
        { role: 'assistant', text: 'Hello' },
        { role: 'user', text: ' ' },
        { role: 'user', text },
      ],
      hasProposal: false,
      signal: new AbortController().signal,
      onStatus() {},
      onWritten: (line) => written.push(line),
      onProposal: (proposal) => proposals.push(proposal),
      ...more,
    });
  // The simulated model takes a tool name followed by JSON as an order, and replies with the
  // tool's result as text, which is parsed here.
  const call = async (name: string, args = {}) =>
    JSON.parse(await say(`${name} ${JSON.stringify(args)}`));
  // Reads through the server and not from the app's state, so an entry counts only if it was
  // really saved.
  const logged = async () => (await browser.ann.get(`/diary/${todaysDate()}`)).items ?? [];
  return { ...browser, settings, say, call, written, proposals, todaysDate, logged };
}

test.each(['claude', 'openai', 'gemini'])(
  '%s logs a food: tool, chat and day agree',
  async (provider) => {
    vi.stubEnv('AI_PROVIDER', provider);
    const { ann, call, written, logged, say } = await open();
    const rice = { name: 'Rice', portion: 50, unit: 'g', nutrition: { calories: 200 } };
    await ann.post('/foods', rice);
    const answer = await call('log_food', { food: 'rice', meal: 1, portion: 150, quantity: 2 });
    // 50 g have 200 kcal, so 150 g have 600, and a quantity of 2 makes 1200. The stored entry
    // below keeps 600 and the quantity apart.
    expect(answer).toMatchObject({ ok: true, meal_name: 'Lunch', food_name: 'Rice', kcal: 1200 });
    expect(written).toEqual(['Logged 1,200 kcal to Lunch: Rice']);
    expect(await logged()).toMatchObject([
      { meal: 1, portion: 150, unit: 'g', quantity: 2, nutrition: { calories: 600 } },
    ]);
    // The day report multiplies portion and quantity: 2 × 150 g are shown as 300g.
    expect(await say('Am I on track?')).toMatch(/Totals: 1200 kcal,.*\nLunch: Rice \(300g\)/);
  },
);

test('letters within a word log nothing, and the model chooses between parts of words', async () => {
  const { ann, call, logged, written } = await open();
  for (const name of ['Steak', 'Haferbrei', 'Roggenbrot'])
    await ann.post('/foods', { name, portion: 100, unit: 'g', nutrition: { calories: 250 } });
  // "tea" occurs in the middle of "Steak", which must not count as a match.
  expect(await call('log_food', { food: 'tea', meal: 0 })).not.toHaveProperty('ok');
  // "Brot" ends the compound "Roggenbrot". That is plausible but not certain, so candidates come
  // back and nothing is written until the model repeats the call with one of them.
  const { candidates, hint } = await call('log_food', { food: 'Brot', meal: 0 });
  expect(hint).toContain('plainly is what the user said');
  expect(await logged()).toEqual([]);
  await call('log_food', { food: candidates[0].food, meal: 0 });
  expect(await logged()).toMatchObject([{ name: 'Roggenbrot' }]);
  // No portion was given, so the food's own 100 g are used, and the line says that this was
  // assumed.
  expect(written).toEqual(['Logged 250 kcal to Breakfast: Roggenbrot, 100g (assumed)']);
});

test('an amount that isn’t a number is asked for again, and one in quotation marks counts', async () => {
  const { ann, call, logged } = await open();
  await ann.post('/foods', { name: 'Oats', portion: 100, unit: 'g', nutrition: { calories: 370 } });
  // Reading "1/2" as 1 or dropping it would log a wrong amount, so the call fails.
  const half = await call('log_food', { food: 'Oats', meal: 0, portion: '1/2', unit: 'cup' });
  expect(half.error).toContain('portion must be a number');
  expect(await logged()).toEqual([]);
  // "60" is read as a number and the empty quantity as not given: 370 × 60 / 100 = 222 kcal.
  const more = { portion: '60', quantity: '' };
  expect(await call('log_food', { food: 'Oats', meal: 0, ...more })).toMatchObject({ kcal: 222 });
});

test('a food from a database is added to the person’s own, and an unknown one isn’t logged', async () => {
  const { ann, call, logged, faults, settings } = await open();
  const skyr = { food: 'Skyr Natural', meal: 0 };
  // The refusal must come before the food is saved, or a failed call would leave it among Ann's
  // foods.
  expect((await call('log_food', { ...skyr, quantity: 2 })).error).toMatch(/Nothing was logged/);
  expect(await ann.get('/foods')).toEqual([]);
  expect(await call('log_food', skyr)).toMatchObject({ ok: true, source: 'off' });
  // The first call stored the food, so the second finds it locally, and the list still holds one.
  expect(await call('log_food', skyr)).toMatchObject({ ok: true, source: 'local' });
  expect(await ann.get('/foods')).toHaveLength(1);
  const none = await call('log_food', { food: 'Mushroom Soup Powder', meal: 0 });
  expect(none).toMatchObject({ no_nutrition: true, as_prepared_only: true });
  expect(await call('log_food', { food: 'Xyzzy', meal: 0 })).toMatchObject({ no_match: true });

  // A search that failed must be told apart from one that found nothing, which gives `no_match`
  // above.
  faults.answer('GET /off/search*', 503, { error: 'Busy' });
  expect((await call('log_food', { food: 'Plugh', meal: 0 })).error).toContain('did not answer');
  settings.offEnabled.set(false);
  const notAsked = await call('log_food', { food: 'Cola', meal: 0 });
  expect(notAsked.suggestion).toMatch(/switched off.*Settings → Food Sources/);
  // Just the two successful Skyr calls have left entries.
  expect(await logged()).toHaveLength(2);
});

test('calories without a meal go to the last one, and a date that doesn’t exist is not used', async () => {
  const { settings, call, written, logged } = await open();
  // Three names make 2 the last index, which is where an entry without a meal goes.
  settings.mealNames.set(['Early', 'Noon', 'Late']);
  await call('log_quick_calories', { kcal: 300, date: '2026-02-30' });
  expect(await logged()).toMatchObject([{ meal: 2, nutrition: { calories: 300 } }]);
  expect(written).toEqual(['Logged 300 kcal to Late']);
  // Writing falls back to today for an impossible date, but reading reports an error, as figures
  // for another day would mislead the model.
  expect(await call('get_diary', { date: '2026-02-30' })).toEqual({
    error: expect.stringContaining('real date'),
  });
  settings.showQuickCalories.set(false);
  expect((await call('log_quick_calories', { kcal: 300 })).error).toMatch(/disabled/);
});

test('exercise is logged only if the person uses it, and never without a number', async () => {
  const { ann, settings, call, written, todaysDate } = await open();
  const hike = {
    name: 'Morning hike',
    kcal: 350.4,
    met: 40,
    source: 'a note',
    duration_min: 'long',
  };
  // The section is off at first, and this check comes before the arguments are looked at.
  expect((await call('add_activity_entry', hike)).error).toMatch(/disabled/);
  settings.diaryShowActivity.set(true);
  // 350.4 kcal are rounded to 350, and a MET of 40 is limited to 25.
  expect(await call('add_activity_entry', hike)).toMatchObject({ ok: true, kcal: 350, met: 25 });
  expect(await ann.get(`/activity/${todaysDate()}`)).toMatchObject([
    { name: 'Morning hike', kcal: 350, source: 'manual_form', duration_min: null },
  ]);
  expect(written).toEqual(['Logged 350 kcal to Activity: Morning hike']);
  // Zero calories count as missing. With this source the error explains what an estimate needs:
  // first the setting, then a weight, which Ann hasn't logged yet.
  const guess = { name: 'Run', kcal: 0, source: 'ai_estimated' };
  expect((await call('add_activity_entry', guess)).error).toMatch(/Auto-estimation is off/);
  settings.activityAutoEstimate.set(true);
  expect((await call('add_activity_entry', guess)).error).toMatch(/log their weight in the diary/);
});

test('the latest weighing counts, not the weight of the first questions', async () => {
  const { ann, say, call, settings, todaysDate, faults } = await open();
  const { setSetting } = await import('@/app/settings');
  const { addDays } = await import('@/domain/dates');
  // The setting says 95 kg and yesterday's diary 78 kg. Different numbers show which one was used.
  setSetting('weight_kg', 95);
  settings.weightUnit.set('kg');
  await ann.put(`/diary/${addDays(todaysDate(), -1)}`, {
    body_stats: { weight: 78, weight_unit: 'kg' },
  });
  await say('What do I weigh?');
  // Searches the requests for the first weight the model was told. Without a match `weight` is
  // undefined, and the next line fails with a readable difference.
  const [weight] = /weight: [\d.]+ kg/.exec(JSON.stringify(faults.requests)) ?? [];
  expect(weight).toBe('weight: 78.0 kg');
  settings.diaryShowActivity.set(true);
  settings.activityAutoEstimate.set(true);
  const guess = { name: 'Run', kcal: 0, source: 'ai_estimated' };
  expect((await call('add_activity_entry', guess)).error).toContain('MET × 78 kg');
});

test('a cancelled question logs nothing, whatever the model still asks for', async () => {
  const { say, written, logged, faults } = await open();
  const question = 'log_quick_calories {"kcal":300}';
  const cleared = new AbortController();
  // Holds back the model's reply, so that the cancellation falls between the question and the tool
  // call.
  const letGo = faults.hold('POST /anthropic/v1/messages');
  const waiting = say(question, { signal: cleared.signal });
  // Without this wait, the abort could come before the request was sent, and the case of a late
  // reply would go untested.
  await vi.waitFor(() => expect(faults.requests.at(-1)?.path).toContain('/anthropic/'));
  cleared.abort();
  letGo();
  await expect(waiting).rejects.toThrow();

  const late = new AbortController();
  // The second case cancels from inside the turn, as soon as it reports a status.
  const onStatus = () => late.abort();
  await expect(say(question, { signal: late.signal, onStatus })).rejects.toThrow();
  // Checked once for both cancellations: neither the diary nor the chat may have gained anything.
  expect([await logged(), written]).toEqual([[], []]);
});

test('data that can’t be read is called unknown, not empty', async () => {
  const { say, call, faults, ann, todaysDate, settings } = await open();
  settings.fitbitEnabled.set(true);
  // Saved before the faults are set, so there is real data that the failed reads must not present
  // as missing.
  await ann.put(`/diary/${todaysDate()}`, { notes: 'Rest day' });
  faults.answer('GET /api/diary*', 500, { error: 'Broken' });
  faults.answer('GET /api/wellness/fitbit/*', 500, { error: 'Broken' });
  const summary = await say('How am I doing?');
  expect(summary).toMatch(/Food: unknown/);
  expect(summary).toMatch(/streak: unknown/);
  expect(summary).toMatch(/Fitbit: unknown.*\nWorkouts today: unknown/);
  // Only Fitbit is named, as Garmin did answer, though without readings. The exact comparison also
  // rules out made-up values beside the error.
  expect(await call('get_wellness_data', { from: todaysDate(), to: todaysDate() })).toEqual({
    error: 'Could not read the measurements of fitbit',
  });
  expect(await call('get_logging_streak')).toHaveProperty('error');
  expect(await call('get_diary', { date: todaysDate() })).toEqual({
    error: 'Could not load diary',
  });
  faults.clear();
  // The same question succeeds once the faults are gone, so the failure wasn't remembered. A day
  // with only a note counts for the streak.
  expect(await call('get_logging_streak')).toMatchObject({ streak_days: 1, today_logged: true });
});

test('only the first question reads the whole diary', async () => {
  const { say, requests } = await open();
  await say('Hi');
  await say('Hi again');
  // A second read of the whole diary would make this 2.
  expect(requests('GET /api/diary')).toHaveLength(1);
});

test('a proposed food is shown as a card only for a picture, and replaces no other card', async () => {
  const { say, call, proposals, logged } = await open();
  // The uneven portion is rounded to 350, and the unknown key `magic` must not reach the card.
  const food = { name: 'Stew', portion: 350.4, nutrition: { calories: 410, magic: 1 } };
  await call('propose_food', food);
  expect(proposals).toEqual([
    {
      kind: 'food',
      name: 'Stew',
      brand: '',
      portion: 350,
      unit: 'g',
      notes: '',
      nutrition: { calories: 410 },
    },
  ]);
  // There is no picture and a card already exists, so neither tool is offered, even though the
  // model asks for both in one message.
  const again = `propose_food ${JSON.stringify(food)} propose_quick_calories ${JSON.stringify(food)}`;
  await say(again, { hasProposal: true });
  expect([proposals.length, await logged()]).toEqual([1, []]);
});

test('the model answers in the person’s language, and knows the names of their buttons', async () => {
  const { ann, say, call, logged, faults } = await open();
  const { setLocale } = await import('@/i18n');
  await setLocale('de');
  await say('Hallo');
  // The last request is taken, since `open` and the locale change may have caused others before
  // it.
  const asked = JSON.stringify(
    faults.requests.findLast(({ path }) => path.includes('/anthropic/')),
  );
  expect(asked).toMatch(/Write everything in German.*Add to Diary.*=.*Zum Tagebuch hinzufügen/);

  await ann.post('/foods', {
    name: 'Brot',
    portion: 1,
    unit: 'slice',
    nutrition: { calories: 90 },
  });
  // The German unit has to be matched to the stored "slice". One slice has 90 kcal, so two have
  // 180.
  await call('log_food', { food: 'Brot', meal: 0, portion: 2, unit: 'Scheiben' });
  expect(await logged()).toMatchObject([
    { portion: 2, unit: 'slice', nutrition: { calories: 180 } },
  ]);
});

test('an empty answer counts as a failure, and so does a refusal that comes late', async () => {
  const { say, faults } = await open();
  // Both replies have status 200, so the failure has to be recognised from the body: blank text
  // here, an `error` field below.
  faults.answer('POST /api/ai/chat', 200, { text: ' ' }, 1);
  await expect(say('Hi')).rejects.toThrow("didn't answer");
  faults.answer('POST /api/ai/chat', 200, { error: 'Overloaded' });
  await expect(say('Hi')).rejects.toThrow('Overloaded');
});

test('a phone without a server can answer every tool call itself', async () => {
  // The phone's window has to be in place before the app's modules are imported, as with the
  // browser in `open`.
  openWindowOn(startPhone().phone);
  const { runTool, TOOLS } = await import('./tools');
  const { todaysDate } = await import('./today');
  const { dbUpsertWorkoutLocal } = await import('@/db');
  const date = todaysDate();
  await dbUpsertWorkoutLocal({
    source: 'health_connect',
    source_id: 'a',
    date,
    activity_name: 'Run',
  });
  const { addQuickCalories } = await import('@/day');
  await addQuickCalories({ kcal: 300, date });
  // The tools called here only read, so the callbacks for written lines and cards can be left out.
  const turn = { messages: [], signal: new AbortController().signal } as unknown as Turn;
  const names = Object.keys(TOOLS).filter((name) => name.startsWith('get_'));
  // One set of arguments serves every reading tool; each takes the keys it knows.
  const args = { date, from: date, to: date, days: 7 };
  const answers = await Promise.all(
    names.map(async (name) => [name, await runTool({ id: '', name, args }, turn)] as const),
  );
  const failed = answers.filter(([, answer]) => 'error' in answer);
  // Today doesn't count among the days before.
  expect(failed).toEqual([['get_diary_averages', { error: expect.stringContaining('No diary') }]]);
  expect(Object.fromEntries(answers)).toMatchObject({
    get_workouts: [{ activity_name: 'Run', has_gps: false }],
    get_diary: { totals: { calories: 300 } },
    get_logging_streak: { streak_days: 1 },
  });
});
