/*
 * Tests what happens to changes on a bad line: answers that are late, lost or wrong, and pages or
 * tabs that overlap. Each test starts a browser and then makes `faults` disturb chosen requests.
 * `ann` reads and writes on the server directly, so she shows what really arrived and also plays
 * another device. Most waiting is done by polling, because sending goes on in the background.
 */
import { get } from 'svelte/store';
import { expect, onTestFinished, test, vi } from 'vitest';
import { addDays } from '@/domain/dates';
import { HOUR } from '@/domain/lengths-of-time';
import type { DiaryDay, Food } from '@/domain/records';
import { pause } from '@/platform/pause';
import { startBrowser } from '../../../tests/support/signed-in';

const DATE = '2026-03-05';
const food = (name: string) => ({ name, nutrition: { calories: 100 } });
/**
 * Comparing whole lists of names also catches duplicates and a wrong order.
 */
const names = (rows: { name: string }[]) => rows.map(({ name }) => name);

// In the second case the push is slow as well, and the browser never learns what became of it.
test.each([
  ['answered', (_: object) => {}],
  ['whose answer is lost', ({ loseAnswer }: { loseAnswer: () => void }) => loseAnswer()],
])('a correction during a slow push %s is kept', async (_, happen) => {
  const { ann, connect, faults, ZvApi, flushOutbox, ...day } = await startBrowser();
  const { id } = await ZvApi.createFood(food('Oats'));
  const run = await ZvApi.createActivity({ date: DATE, name: 'Run', kcal: 100 });
  // The day must have been read before the connection goes, or saving a note would be refused.
  await ZvApi.getDiaryDate(DATE);
  // Makes one change of each kind: a food, an activity, a note and a measurement.
  async function say(text: string, weight: number) {
    await ZvApi.updateFood(id, food(text));
    await ZvApi.updateActivity(run.id, { name: text });
    await day.saveDiaryNote(text, DATE);
    await day.saveBodyStats({ weight }, DATE);
  }
  connect(false);
  await say('Old', 81);
  connect(true);
  faults.delay('POST /api/sync/push', 1500, 1);
  happen({ loseAnswer: () => faults.loseAnswer('POST /api/sync/push', 1) });
  const push = flushOutbox();
  // Only when the push is on its way may the newer changes be made; otherwise they would simply
  // replace the waiting ones.
  await vi.waitFor(() => expect(faults.requests.at(-1)!.path).toBe('/api/sync/push'));
  await say('New', 80);
  await push;
  // The first push may leave something behind, so flushing is repeated until nothing is.
  await vi.waitFor(async () => expect(await flushOutbox()).toBe(true));
  expect(names(await ann.get('/foods'))).toEqual(['New']);
  expect(names(await ann.get(`/activity/${DATE}`))).toEqual(['New']);
  expect(await ann.get(`/diary/${DATE}`)).toMatchObject({
    notes: 'New',
    body_stats: { weight: 80 },
  });
  // The copies here must agree with the server, not just the server with the changes.
  expect(names(await ZvApi.getFoods())).toEqual(['New']);
});

test('an exercise shows and counts once while the answer to it is missing', async () => {
  const { ann, faults, ZvApi, flushOutbox } = await startBrowser();
  // Without a count the fault lasts until `clear`, so neither the direct request nor a later push
  // gets its answer.
  for (const path of ['activity', 'sync/push']) faults.loseAnswer(`POST /api/${path}`);
  await ZvApi.createActivity({ date: DATE, name: 'Row', kcal: 100 });
  const shown = async () => [
    names(await ZvApi.getActivity(DATE)),
    (await ZvApi.getActivitySum(DATE)).manual,
  ];
  expect(names(await ann.get(`/activity/${DATE}`))).toEqual(['Row']);
  // The server's row and the waiting entry are the same exercise: counting both would give two
  // rows and 200.
  expect(await shown()).toEqual([['Row'], 100]);
  faults.clear();
  await vi.waitFor(async () => expect(await flushOutbox()).toBe(true));
  expect(await shown()).toEqual([['Row'], 100]);
  expect(names(await ann.get(`/activity/${DATE}`))).toEqual(['Row']);
});

test('a new food shows once while the answer is missing, and replaces none with its barcode', async () => {
  const { ann, faults, ZvApi, flushOutbox } = await startBrowser();
  const arrive = () => vi.waitFor(async () => expect(await flushOutbox()).toBe(true));
  faults.loseAnswer('POST /api/foods', 1);
  await ZvApi.createFood(food('Oats'));
  // The request did arrive; only its answer is missing.
  expect(names(await ann.get('/foods'))).toEqual(['Oats']);
  expect(names(await ZvApi.getFoods())).toEqual(['Oats']);
  await arrive();

  // Another device has it, and this one doesn't know.
  await ann.post('/foods', { ...food('Cola'), barcode: '12345' });
  faults.loseAnswer('POST /api/foods', 1);
  // Shares its barcode with Cola. When it is sent again, the server must recognise the food it
  // already made, not take Cola for it.
  await ZvApi.createFood({ ...food('Own cola'), barcode: '12345' });
  await arrive();
  expect(names(await ann.get('/foods'))).toEqual(['Oats', 'Cola', 'Own cola']);
});

test('an exercise that is deleted while the answer to it is missing is gone everywhere', async () => {
  const { ann, faults, ZvApi, flushOutbox } = await startBrowser();
  for (const path of ['activity', 'sync/push']) faults.loseAnswer(`POST /api/${path}`);
  const { id } = await ZvApi.createActivity({ date: DATE, name: 'Row', kcal: 100 });
  // The browser still doesn't know that the server has the exercise, so the deletion has to reach
  // a record whose creation was never confirmed.
  await ZvApi.deleteActivity(id);
  // It is gone here at once, though the server's list may still contain it.
  expect(await ZvApi.getActivity(DATE)).toEqual([]);
  faults.clear();
  await vi.waitFor(async () => expect(await flushOutbox()).toBe(true));
  expect(await ann.get(`/activity/${DATE}`)).toEqual([]);
  expect(await ZvApi.getActivity(DATE)).toEqual([]);
});

test('a change that is sent again on a slow line does not replace a newer one', async () => {
  const { ann, faults, ZvApi, flushOutbox } = await startBrowser();
  const { id } = await ZvApi.createFood(food('Oats'));
  faults.loseAnswer('PUT /api/foods/:id', 1);
  await ZvApi.updateFood(id, food('Old'));
  // The server has applied the change, but for the browser it still waits and will be sent again.
  expect(names(await ann.get('/foods'))).toEqual(['Old']);
  faults.delay('POST /api/sync/push', 1500, 1);
  const push = flushOutbox();
  await vi.waitFor(() => expect(faults.requests.at(-1)!.path).toBe('/api/sync/push'));
  // This is saved while the repeated "Old" is held up for 1.5 seconds. "Old" arrives last but was
  // made first, so it must lose.
  await ann.put(`/foods/${id}`, food('New'));
  await push;
  expect(names(await ann.get('/foods'))).toEqual(['New']);
});

test('of quick changes to one record the last one stays, however slow the first is', async () => {
  const { ann, faults, ZvApi, flushOutbox } = await startBrowser();
  const { id } = await ZvApi.createFood(food('Oats'));
  // Only the first of the three requests is slow, so without an order it would arrive after the
  // others and win.
  faults.delay('PUT /api/foods/:id', 500, 1);
  await Promise.all(['Old', 'Newer', 'New'].map((name) => ZvApi.updateFood(id, food(name))));
  await vi.waitFor(async () => expect(names(await ann.get('/foods'))).toEqual(['New']));

  // The server is still answering the request that creates this food.
  faults.delay('POST /api/foods', 500, 1);
  // Not awaited, because the correction below has to be made while this request is open.
  const making = ZvApi.createFood(food('Old'));
  // The new food is listed before its creation is answered, so the correction uses the id that the
  // list shows at that moment.
  const [, made] = await vi.waitFor(async () => {
    const foods = await ZvApi.getFoods();
    expect(foods).toHaveLength(2);
    return foods;
  });
  await ZvApi.updateFood(made!.id, food('Corrected'));
  await making;
  const corrected = async () =>
    expect(names(await ann.get('/foods'))).toEqual(['New', 'Corrected']);
  await vi.waitFor(corrected);
  expect(await flushOutbox()).toBe(true);
});

test('no change is dropped if a web page answers, or if the session has ended', async () => {
  const { ann, faults, ZvApi, addDiaryItem, flushOutbox } = await startBrowser();
  await ZvApi.getDiaryDate(DATE);
  const page = '<html>Restarting…</html>';
  const over = { error: 'Sign in first.' };
  const old = { error: 'Reload the page.', code: 'server.page_out_of_date' };
  // Seven answers: a web page with each of five statuses, then two refusals in JSON. A page with
  // status 200 counts as a failure as well.
  for (const [status, said] of [
    ...[200, 401, 403, 404, 500].map((status) => [status, page] as const),
    [401, over] as const,
    [403, old] as const,
  ]) {
    const heal = faults.answer('* /api/*', status, said);
    await addDiaryItem(food(`Bun ${status}`), 0, DATE);
    await ZvApi.createFood(food(`Food ${status}`));
    // Each round leaves a diary item and a food, and a failed flush must keep both.
    expect(await flushOutbox()).toBe(false);
    heal();
  }
  // One item from each of the seven rounds.
  expect((await ZvApi.getDiaryDate(DATE)).items).toHaveLength(7);
  expect(await flushOutbox()).toBe(true);
  expect((await ann.get(`/diary/${DATE}`)).items).toHaveLength(7);
  expect(await ann.get('/foods')).toHaveLength(7);
});

test('a day that couldn’t be read says so, takes entries, and is read later', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const { ann, connect, flushOutbox, ...day } = await startBrowser();
  const soup = { uuid: 'soup', meal: 1, ...food('Soup') };
  // The server's day has content that this browser has never read.
  await ann.put(`/diary/${DATE}`, { items: [soup], notes: 'Mine' });
  connect(false);
  await day.loadEntry(DATE);
  // Shows the items together with the flag that says the day couldn't be read.
  const seen = () => [names(get(day.currentEntry)?.items ?? []), get(day.diaryLoadError)];
  expect(seen()).toEqual([[], true]);
  await day.addDiaryItem(food('Bun'), 0, DATE);
  // An addition needs no knowledge of the rest of the day, so it is taken, but the flag stays.
  expect(seen()).toEqual([['Bun'], true]);
  // Copying a meal and replacing the note are refused as long as the day's content is unknown.
  await expect(day.copyMealToDate(0, addDays(DATE, 1), 0, DATE)).rejects.toThrow('to be online');
  await expect(day.saveDiaryNote('Other', DATE)).rejects.toThrow('to be online');
  // Loading again without a connection must not lose the entry that waits.
  await day.loadEntry(DATE);
  expect(seen()).toEqual([['Bun'], true]);

  connect(true);
  // Nothing here asks for the day again; the return of the connection does. The server's item
  // comes first, then the waiting one.
  await vi.waitFor(() => expect(seen()).toEqual([['Soup', 'Bun'], false]));
  await flushOutbox();
  expect(names((await ann.get(`/diary/${DATE}`)).items)).toEqual(['Soup', 'Bun']);
  // The added item must not have overwritten the note with an empty one.
  expect((await ann.get(`/diary/${DATE}`)).notes).toBe('Mine');
});

test('many changes of a day are sent as one, and measurements keep their time', async () => {
  const { ann, connect, ZvApi, flushOutbox, pendingCount, ...day } = await startBrowser();
  const { openOfflineDb } = await import('./database');
  await ZvApi.getDiaryDate(DATE);
  connect(false);
  for (let bun = 1; bun <= 5; bun++) await day.addDiaryItem(food(`Bun ${bun}`), 0, DATE);
  const [first] = (await ZvApi.getDiaryDate(DATE)).items;
  await day.saveBodyStats({ weight: 80 }, DATE);
  // Puts a clear distance between the weight saved here and the later one from the other device.
  await pause(300);
  await ann.put(`/diary/${DATE}`, { body_stats: { weight: 81 } });
  await day.removeDiaryItem(first!.uuid, DATE);
  await day.addDiaryItem(food('Tea'), 0, DATE);
  // Five buns, the weight, the removal and the tea make eight changes, which share a single outbox
  // record.
  expect(await pendingCount()).toBe(8);
  const db = await openOfflineDb();
  expect(
    await db.read(['outbox'], (transaction) => transaction.objectStore('outbox').count()),
  ).toBe(1);
  connect(true);
  expect(await flushOutbox()).toBe(true);
  const { items, body_stats }: DiaryDay = await ann.get(`/diary/${DATE}`);
  expect(names(items as Food[])).toEqual(['Bun 2', 'Bun 3', 'Bun 4', 'Bun 5', 'Tea']);
  // The tea is newer than the weight of 81, and it is sent together with the weight of 80. That
  // older weight must keep its own time, or it would win.
  expect(body_stats).toMatchObject({ weight: 81 });
});

test('without a connection every food of a long list is found, with its latest changes', async () => {
  const { ann, connect, ZvApi } = await startBrowser();
  // Copies of lists are stored in parts of 200 rows, so 450 foods fill two parts and begin a
  // third.
  const foods = Array.from({ length: 450 }, (_, place) => ({
    ...food(`Food ${place}`),
    client_id: place + 1,
    server_id: null,
    updated_at: new Date().toISOString(),
  }));
  await ann.post('/sync/push', { foods });
  // Stores the whole list; the two changes that follow are kept beside it.
  const there = await ZvApi.getFoods();
  await ZvApi.updateFood(there[200]!.id, { ...there[200]!, name: 'Renamed' });
  await ZvApi.deleteFood(there[449]!.id);
  connect(false);
  // The places 0, 199, 200 and 448 lie at the edges of the parts, where a search for the right
  // part would go wrong first.
  const found = [0, 199, 200, 448].map((place) => ZvApi.getFood(there[place]!.id));
  const wanted = ['Food 0', 'Food 199', 'Renamed', 'Food 448'];
  expect(names((await Promise.all(found)) as Food[])).toEqual(wanted);
  // The stored list still contains this food, but the newer note of its deletion counts.
  await expect(ZvApi.getFood(there[449]!.id)).rejects.toThrow('to be online');
  expect(await ZvApi.getFoods()).toHaveLength(449);
});

test('a change that arrives late does not replace a newer one that was sent by another page', async () => {
  const { ann, faults, requests, ...first } = await startBrowser();
  await first.warmOfflineCatalog(first.ZvApi);
  await first.loadEntry(DATE);
  const save = `PUT /api/diary/${DATE}`;
  // The first save stays open for 1.5 seconds, during which the rest of the test happens.
  faults.delay(save, 1500, 1);
  const old = [first.saveDiaryNote('Old', DATE), first.saveBodyStats({ weight: 81 }, DATE)];
  await vi.waitFor(() => expect(faults.requests.at(-1)!.method).toBe('PUT'));
  const saved = Promise.all([...old, first.saveDiaryNote('New', DATE)]);
  // The old note, the weight and the new note all wait, since no answer has come.
  await vi.waitFor(async () => expect(await first.pendingCount()).toBe(3));

  // The page is opened anew, and knows nothing of the request.
  vi.resetModules();
  // Fresh modules remember nothing of the open request, and another time origin makes this look
  // like a different page load. The stored outbox remains.
  vi.spyOn(performance, 'timeOrigin', 'get').mockReturnValue(1);
  const { keepAccount, showPerson } = await import('@/app/session');
  const { user } = await ann.get('/auth/me');
  keepAccount(user);
  showPerson(user);
  const { flushOutbox } = await import('@/data/offline');
  expect(await flushOutbox()).toBe(true);
  await vi.waitFor(() => expect(requests(save)).toHaveLength(1));
  await saved;
  // The late request carries the old note, which must not undo the new one, while the weight must
  // not be lost.
  expect(await ann.get(`/diary/${DATE}`)).toMatchObject({
    notes: 'New',
    body_stats: { weight: 81 },
  });
});

test('of two tabs the slower one does not win with an older change', async () => {
  const { ann, faults, ...slow } = await startBrowser();
  await slow.warmOfflineCatalog(slow.ZvApi);
  await slow.loadEntry(DATE);
  // The second set of modules acts as another tab, with its own memory but the same stored data.
  vi.resetModules();
  const { accountChanged, showPerson } = await import('@/app/session');
  accountChanged();
  showPerson((await ann.get('/auth/me')).user);
  const quick = { ...(await import('@/data/offline')), ...(await import('@/day')) };

  // Holds back the answer until the returned function is called.
  const answer = faults.hold(`GET /api/diary/${DATE}`, 1);
  void slow.loadEntry(DATE);
  // This weight is made first but can't be sent yet; the other tab saves and sends 80 in the
  // meantime.
  const old = slow.saveBodyStats({ weight: 81 }, DATE);
  await vi.waitFor(async () => expect(await slow.pendingCount()).toBe(1));
  await quick.saveBodyStats({ weight: 80 }, DATE);
  expect(await quick.flushOutbox()).toBe(true);
  // The slow tab's direct save fails once, so 81 has to go out later through the outbox, when it
  // is even more out of date.
  faults.answer(`PUT /api/diary/${DATE}`, 503, '', 1);
  answer();
  await old;
  expect(await slow.flushOutbox()).toBe(true);
  expect((await ann.get(`/diary/${DATE}`)).body_stats).toMatchObject({ weight: 80 });
});

test('a note replaces the one that waits, even if the clock was set back meanwhile', async () => {
  const { ann, connect, loadEntry, saveDiaryNote, flushOutbox } = await startBrowser();
  // Registered before the clock is faked, so that real time returns even if the test fails.
  onTestFinished(() => void vi.useRealTimers());
  await loadEntry(DATE);
  connect(false);
  await saveDiaryNote('Old', DATE);
  // Only `Date` is faked and timers keep running. By its time "New" is now about an hour older
  // than "Old", yet it was written later and must win.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() - HOUR });
  await saveDiaryNote('New', DATE);
  connect(true);
  expect(await flushOutbox()).toBe(true);
  expect((await ann.get(`/diary/${DATE}`)).notes).toBe('New');
});

test('on a slow line a change does not look newer than it is', async () => {
  const { ann, faults, ...browser } = await startBrowser();
  // An answer that takes a second tells the difference between the clocks only to about a second.
  // That doubt must not be added to the time of a change.
  faults.delay('GET /api/sync/pull', 1000, 1);
  await browser.warmOfflineCatalog(browser.ZvApi);
  await browser.loadEntry(DATE);
  faults.delay(`PUT /api/diary/${DATE}`, 1000, 1);
  const old = browser.saveDiaryNote('Old', DATE);
  await vi.waitFor(() => expect(faults.requests.at(-1)!.method).toBe('PUT'));
  // Saved while "Old" is still on its way, so it is the newer of the two although it arrives
  // first.
  await ann.put(`/diary/${DATE}`, { notes: 'New' });
  await old;
  expect((await ann.get(`/diary/${DATE}`)).notes).toBe('New');
});

test('a server that was away and answers slowly is found again', async () => {
  const { faults, ZvApi, offlineState } = await startBrowser();
  // A web page with status 503 counts as a server that is away.
  faults.answer('GET /api/foods', 503, '<h1>Not now</h1>', 1);
  await expect(ZvApi.getFoods()).rejects.toThrow('to be online');
  // From here on every answer takes 3.5 seconds, and this fault is never lifted.
  faults.delay('* /api/*', 3500);
  await expect(ZvApi.getFoods()).rejects.toThrow('to be online');
  expect(get(offlineState).online).toBe(false);
  // The test makes no further request: the browser has to notice by itself, and to wait long
  // enough for the slow answer.
  await vi.waitFor(() => expect(get(offlineState).online).toBe(true));
});
