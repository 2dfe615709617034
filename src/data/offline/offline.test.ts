/*
 * Plays through lost connections, failing servers and changes of person, and checks both what the
 * app shows and what reaches the server. Most tests take their tools from `startBrowser`: `ZvApi`
 * and the diary helpers act as the page, `ann` talks to the server directly even while the page is
 * offline, `connect` switches the page's network, and `faults` spoils chosen answers. A typical
 * test changes something offline, connects, awaits `flushOutbox` and only then asks the server.
 * The result of `flushOutbox` is a check in itself, because it is true only when the outbox is
 * empty.
 */
import { get } from 'svelte/store';
import { expect, onTestFinished, test, vi } from 'vitest';
import { noChange } from '@/domain/merge-day';
import type { CurrentUser, DiaryItem, Fast, Food } from '@/domain/records';
import { startBrowser } from '../../../tests/support/signed-in';

const DATE = '2026-03-05';
const PUSH = 'POST /api/sync/push';
const food = (name: string) => ({ name, nutrition: { calories: 100 } });
const names = (rows: { name: string }[]) => rows.map(({ name }) => name);

test('a new food, a recipe with it and both in the diary can be saved without a connection', async () => {
  const { ann, connect, requests, ZvApi, addDiaryItem, flushOutbox, pendingCount } =
    await startBrowser();
  connect(false);
  const imgUrl = await ZvApi.uploadImage(new File(['GIF89a of oats'], 'oats.gif'));
  const oats = await ZvApi.createFood({ ...food('Oats'), imgUrl });
  expect(oats).toMatchObject({ ...food('Oats'), _pending: true });
  const items = [{ ...oats, quantity: 2 }];
  const recipe = await ZvApi.createMeal({ ...food('Porridge'), is_recipe: true, items });
  await addDiaryItem({ ...oats, quantity: 1 }, 0, DATE);
  await addDiaryItem({ ...recipe, quantity: 1 }, 0, DATE);
  await ZvApi.updateFood(oats.id, { ...oats, name: 'Rolled oats' });
  expect(names(await ZvApi.getFoods())).toEqual(['Rolled oats']);
  expect(names(await ZvApi.getRecipes())).toEqual(['Porridge']);
  expect(await pendingCount()).toBe(5);

  connect(true);
  expect(await flushOutbox()).toBe(true);
  // The entry is taken from the list of foods, which still has the old id.
  await addDiaryItem({ ...oats, quantity: 3 }, 1, DATE);
  const foods: Food[] = await ann.get('/foods');
  const [porridge] = await ann.get('/meals?recipes=1');
  const day = await ann.get(`/diary/${DATE}`);
  expect(names(foods)).toEqual(['Rolled oats']);
  expect(porridge.items).toMatchObject([{ id: foods[0]!.id }]);
  // The third item was added with the food's temporary id after the food had been sent, so the old
  // id must still lead to the server's one.
  expect(day.items.map((item: DiaryItem) => item.food_server_id)).toEqual(
    [foods[0], porridge, foods[0]].map(({ id }) => id),
  );
  // Temporary ids are negative, so `id":-` would betray one that was sent untranslated. The other
  // two patterns are marks and addresses that mean something only in this browser.
  expect(JSON.stringify([foods, porridge, day])).not.toMatch(/id":-|_pending|blob:/);
  // The recipe needs the server's id of the food, and the diary needs the ids of both, so one push
  // can't carry everything. Three show that the changes aren't sent one by one either.
  expect(requests(PUSH)).toHaveLength(3);
});

test('days that were read one by one don’t count as the whole diary', async () => {
  const { ann, connect, ZvApi, addDiaryItem } = await startBrowser();
  await ann.put(`/diary/${DATE}`, { items: [{ uuid: 'a', meal: 0, ...food('Oats') }] });
  await ZvApi.getDiaryDate(DATE);
  connect(false);
  await addDiaryItem(food('Bun'), 0, '2026-03-06');
  expect(await ZvApi.getDiaryDate(DATE)).toMatchObject({ items: [{ name: 'Oats' }] });
  // One day was read and another was written here, but the browser can't know which other days
  // exist. Showing these two as the whole diary would be wrong, so it has to fail.
  await expect(ZvApi.getAllDiary()).rejects.toThrow();

  connect(true);
  await ZvApi.getAllDiary();
  connect(false);
  const days = (await ZvApi.getAllDiary()).map(({ date }) => date);
  expect(days).toContain(DATE);
});

test('a lost answer makes nothing twice, and brings nothing deleted back', async () => {
  const { ann, faults, requests, connect, ZvApi, flushOutbox } = await startBrowser();
  faults.loseAnswer('POST /api/*', 4);
  await ZvApi.createFood(food('Oats'));
  const milk = await ZvApi.createFood(food('Milk'));
  // A negative id shows that the page went on with a temporary row, as no answer came.
  expect(milk.id).toBeLessThan(0);
  expect(await flushOutbox()).toBe(false);
  // The server may have stored the milk although its answer was lost. Dropping the waiting
  // creation together with the deletion would leave it there, so the deletion has to be sent.
  await ZvApi.deleteFood(milk.id);
  faults.clear();
  expect(await flushOutbox()).toBe(true);
  expect(names(await ann.get('/foods'))).toEqual(['Oats']);

  connect(false);
  const before = requests(PUSH).length;
  const { id } = await ZvApi.createFood(food('Tea'));
  await ZvApi.deleteFood(id);
  connect(true);
  expect(await flushOutbox()).toBe(true);
  // Tea was made and deleted before any try to send it. The two cancel each other out, so the
  // outbox is emptied without a push.
  expect(requests(PUSH)).toHaveLength(before);
});

test('only changed days are fetched again, unless the server has lost some', async () => {
  const { ann, faults, ZvApi, addDiaryItem } = await startBrowser();
  const eat = (date: string, name: string) =>
    ann.put(`/diary/${date}`, { items: [{ uuid: name, meal: 0, ...food(name) }] });
  async function read() {
    const before = faults.requests.length;
    const eaten = (await ZvApi.getAllDiary()).map(({ items }) => names(items).join());
    // Cuts off the value of the query, so that `/api/diary?since=…` can be compared without
    // knowing the mark.
    const asked = faults.requests.slice(before).map(({ path }) => path.replace(/=.*/, ''));
    return { eaten, asked };
  }
  const [ALL, NEWS] = ['/api/diary', '/api/diary?since'];
  await eat('2026-03-01', 'Oats');
  await eat('2026-03-02', 'Bun');
  expect(await read()).toEqual({ eaten: ['Bun', 'Oats'], asked: [ALL] });
  // This adds a second item to a day that the browser has already copied. The next read must bring
  // Jam in while asking only for news.
  await eat('2026-03-02', 'Jam');
  await addDiaryItem(food('Soup'), 0, '2026-03-03');
  const eaten = ['Soup', 'Bun,Jam', 'Oats'];
  expect(await read()).toEqual({ eaten, asked: [NEWS] });
  expect(await read()).toEqual({ eaten, asked: [NEWS] });

  // This planted answer, given once, names no changed day but comes with a mark of its own. The
  // browser must not trust its copies then, and reads the whole diary again.
  faults.answer('GET /api/diary', 200, { changed: [], mark: '2-1' }, 1);
  expect(await read()).toEqual({ eaten, asked: [NEWS, ALL] });
  // After everything is deleted, the news alone must be enough to empty the copies, without a
  // second request.
  await ann.del('/data');
  expect(await read()).toEqual({ eaten: [], asked: [NEWS] });
});

test('if one tab deletes a food and another renames it, the later change counts', async () => {
  const { ann, connect, ZvApi, flushOutbox } = await startBrowser();
  const [oats, milk] = await Promise.all(
    ['Oats', 'Milk'].map((name) => ZvApi.createFood(food(name))),
  );
  // Fills the cached list. `mergeQueuedRows` shows a changed row only if it is in the list or was
  // created in the outbox, so the rename below needs it.
  await ZvApi.getFoods();
  connect(false);
  await ZvApi.deleteFood(oats!.id);
  // The rename comes after the deletion, so it takes the food out of the deleted ones again.
  expect(await ZvApi.updateFood(oats!.id, food('Rolled oats'))).toMatchObject(food('Rolled oats'));
  // Both calls start without waiting for each other, but the deletion is the later one, so Cream
  // must not appear.
  await Promise.all([ZvApi.updateFood(milk!.id, food('Cream')), ZvApi.deleteFood(milk!.id)]);
  expect(names(await ZvApi.getFoods())).toEqual(['Rolled oats']);
  connect(true);
  expect(await flushOutbox()).toBe(true);
  expect(names(await ann.get('/foods'))).toEqual(['Rolled oats']);
});

test('a refused change delays only changes that depend on it', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const { ann, faults, connect, ZvApi, addDiaryItem, flushOutbox, offlineState } =
    await startBrowser();
  connect(false);
  const oats = await ZvApi.createFood(food('Oats'));
  const bad = await ZvApi.createFood({ ...food('Milk'), portion: 'much' as never });
  await ZvApi.createMeal({ ...food('Porridge'), items: [oats] });
  await addDiaryItem(oats, 0, DATE);
  await addDiaryItem(bad, 0, '2026-03-06');
  await addDiaryItem(food('Bun'), 0, '2026-03-07');
  connect(true);
  // From here the server turns down all foods. Oats and Milk stay, and with them the recipe and
  // the two days that refer to them. Bun's day refers to no stored food and gets through.
  const heal = faults.refuseTable('foods', 'No foods today.');
  expect(await flushOutbox()).toBe(false);
  const days = async () => (await ann.get('/diary')).map(({ date }: { date: string }) => date);
  expect(await days()).toEqual(['2026-03-07']);
  // Six changes were waiting: two foods, a recipe and three days. One day was sent, which leaves
  // five. The server did answer, so the app still counts as online.
  expect(get(offlineState)).toMatchObject({ online: true, error: 'No foods today.', pending: 5 });

  // The server refuses one of them for good.
  heal();
  expect(await flushOutbox()).toBe(false);
  // Oats is accepted now, so the recipe and the day that waited for it follow.
  expect(await days()).toEqual(['2026-03-07', DATE]);
  expect(names(await ann.get('/meals'))).toEqual(['Porridge']);
  expect(names(await ZvApi.getFoods())).toEqual(['Oats', 'Milk']);
  // Of the five, Oats, Porridge and one day have gone. Milk with its impossible portion and the
  // day that contains it remain.
  expect(get(offlineState)).toMatchObject({ pending: 2 });
});

test('foods that the server never takes don’t hold up others for good', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const { ann, connect, ZvApi, flushOutbox } = await startBrowser();
  connect(false);
  for (const name of ['A', 'B', 'C', 'D'])
    await ZvApi.createFood({ ...food(name), portion: 'much' as never });
  await ZvApi.createFood(food('Oats'));
  connect(true);
  // The four bad foods are queued before the good one and stay in the outbox. Each flush starts
  // with fresh `Refusals`, so they are tried again, and Oats must get past them within two rounds.
  // The results don't matter here, only what the server has in the end.
  await flushOutbox();
  await flushOutbox();
  expect(names(await ann.get('/foods'))).toEqual(['Oats']);
});

test('what a server with a full disk can’t store stays here, and holds nothing up', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const { ann, faults, ZvApi, addDiaryItem, flushOutbox, offlineState } = await startBrowser();
  const full = { error: 'The disk is full.' };
  // Reading still works. Only the methods that store something fail.
  for (const method of ['PUT', 'POST']) faults.answer(`${method} /api/*`, 500, full);
  await addDiaryItem(food('Bun'), 0, DATE);
  const imgUrl = await ZvApi.uploadImage(new File(['GIF89a'], 'oats.gif', { type: 'image/gif' }));
  expect(await ZvApi.createFood({ ...food('Oats'), imgUrl })).toMatchObject({ _pending: true });
  expect((await ZvApi.getDiaryDate(DATE)).items).toMatchObject([food('Bun')]);
  expect(await flushOutbox()).toBe(false);
  // The day and the food are the two. The photo failed as well, but the state doesn't count it. An
  // answer with status 500 is still an answer, so the app stays online and shows the server's
  // reason.
  expect(get(offlineState)).toMatchObject({ online: true, error: full.error, pending: 2 });

  faults.clear();
  await addDiaryItem(food('Tea'), 0, '2026-03-06');
  // The flush is repeated until it returns true, which needs an empty outbox and so covers what
  // waited during the fault as well as Tea.
  await vi.waitFor(async () => expect(await flushOutbox()).toBe(true));
  expect((await ann.get(`/diary/${DATE}`)).items).toMatchObject([food('Bun')]);
  expect(names(await ann.get('/foods'))).toEqual(['Oats']);
});

test('a refused profile is dropped, and the person is told', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const { ann, faults, connect, ZvApi, flushOutbox, addDiaryItem } = await startBrowser();
  const { toasts } = await import('@/app/notices');
  connect(false);
  await ZvApi.updateProfile({ full_name: 'Ann' });
  const { user } = await ZvApi.updateProfile({ nickname: 'Annie' });
  // The offline answer lays the change over the user that the browser knows, so name and role are
  // still there.
  expect(user).toMatchObject({ username: 'ann', role: 'admin', nickname: 'Annie' });
  await addDiaryItem(food('Bun'), 0, DATE);
  connect(true);
  const heal = faults.answer('PUT /api/auth/profile', 503, { error: 'Not now.' });
  // A 503 may pass, so `sendRequest` keeps the profile and notes the refusal. That makes the flush
  // return false, although the diary entry behind it was sent.
  expect(await flushOutbox()).toBe(false);
  expect((await ann.get(`/diary/${DATE}`)).items).toHaveLength(1);
  heal();
  expect(await flushOutbox()).toBe(true);
  // Both offline updates must arrive. Sending only the later one would lose the full name.
  expect((await ann.get('/auth/me')).user).toMatchObject({ full_name: 'Ann', nickname: 'Annie' });

  connect(false);
  await ZvApi.updateProfile({ nickname: 'Anna' });
  connect(true);
  faults.answer('PUT /api/auth/profile', 400, { error: 'No such name.' });
  // A 400 is final: the request leaves the outbox, which is why the flush returns true although
  // nothing was stored. The single toast shows that the 503 before it wasn't reported this way.
  expect(await flushOutbox()).toBe(true);
  expect(get(toasts)).toMatchObject([{ message: 'No such name.', type: 'error' }]);
});

test('nobody sees or sends what somebody else has written in this browser', async () => {
  const { ann, signIn, connect, faults, requests, ZvApi, addDiaryItem, ...offline } =
    await startBrowser();
  const { flushOutbox } = offline;
  connect(false);
  await addDiaryItem(food('Bun'), 0, DATE);
  connect(true);
  // Keeps one push of Ann's unanswered, so that the person changes in the middle of a flush.
  const release = faults.hold('POST /api/sync/push', 1);
  const flush = flushOutbox();
  await vi.waitFor(() => expect(requests(PUSH)).toHaveLength(1));
  const bob = await signIn('bob');
  expect((await ZvApi.getDiaryDate(DATE)).items).toEqual([]);
  release();
  await flush;
  connect(false);
  // Ann's flush ended after Bob had signed in. Its outcome must not have been written into Bob's
  // copies.
  expect((await ZvApi.getDiaryDate(DATE)).items).toEqual([]);
  await ZvApi.createFood(food('Tea'));
  connect(true);

  await signIn('ann');
  expect(await flushOutbox()).toBe(true);
  // Tea was written by Bob, and this flush ran for Ann. It must neither send Tea nor drop it, as
  // the last line of this test confirms.
  expect(await bob.get('/foods')).toEqual([]);
  // Bun may have been sent by the held push and again by this one, yet it is in the diary once.
  expect((await ann.get(`/diary/${DATE}`)).items).toHaveLength(1);
  // Deletes only what belongs to the person who is signed in. Ann then has no copies to read
  // offline, while Bob still finds his food.
  await offline.clearOffline();
  connect(false);
  await expect(ZvApi.getFoods()).rejects.toThrow('You need to be online for this.');
  await signIn('bob');
  expect(names(await ZvApi.getFoods())).toEqual(['Tea']);
});

test('an unchanged weight and note are not sent', async () => {
  const { ann, connect, ZvApi, addDiaryItem, saveBodyStats, flushOutbox } = await startBrowser();
  await ann.put(`/diary/${DATE}`, { body_stats: { weight: 70, fat: 20 }, notes: 'Old' });
  await ZvApi.getDiaryDate(DATE);
  connect(false);
  await saveBodyStats({ fat: 19 }, DATE);
  // Server and browser may disagree about the time by as much as a request takes.
  await new Promise((resolve) => setTimeout(resolve, 500));
  // The server's values change after fat was set to 19 here, so its 18 is the newer one and has to
  // win.
  await ann.put(`/diary/${DATE}`, { body_stats: { weight: 71, fat: 18 }, notes: 'New' });
  // This is the latest change of all. If it carried the whole day along, the old weight of 70 and
  // the old note would look newest and overwrite 71 and New.
  await addDiaryItem(food('Bun'), 0, DATE);
  expect(await ZvApi.getDiaryDate(DATE)).toMatchObject({ body_stats: { weight: 70, fat: 19 } });
  connect(true);
  expect(await flushOutbox()).toBe(true);
  const newer = { body_stats: { weight: 71, fat: 18 }, notes: 'New', items: [food('Bun')] };
  expect(await ann.get(`/diary/${DATE}`)).toMatchObject(newer);
});

test('what is corrected while the clock is slow shows at once, and stays when the clock is set right', async () => {
  const { ann, connect, ZvApi, saveBodyStats, flushOutbox } = await startBrowser();
  const { id } = await ZvApi.createFood(food('Oats'));
  await ann.put(`/diary/${DATE}`, { body_stats: { weight: 70 } });
  await ZvApi.getDiaryDate(DATE);
  connect(false);
  // Sets the clock back by two minutes. Dated by this clock, the weight of 71 would seem older
  // than the 70 that the server already has, and would be lost. Only `Date` is replaced, so timers
  // keep running for the flush.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() - 120_000 });
  onTestFinished(() => void vi.useRealTimers());
  await saveBodyStats({ weight: 71 }, DATE);
  await ZvApi.updateFood(id, food('My oats'));
  const corrected = { body_stats: { weight: 71 } };
  expect(await ZvApi.getDiaryDate(DATE)).toMatchObject(corrected);
  vi.useRealTimers();
  connect(true);
  expect(await flushOutbox()).toBe(true);
  expect(await ann.get(`/diary/${DATE}`)).toMatchObject(corrected);
  expect(names(await ann.get('/foods'))).toEqual(['My oats']);
});

test('a change undoes nothing that has come since its day was read', async () => {
  const { ann, ZvApi } = await startBrowser();
  await ann.put(`/diary/${DATE}`, { notes: 'Old', body_stats: { weight: 80 } });
  const made_from = await ZvApi.getDiaryDate(DATE);
  await ann.put(`/diary/${DATE}`, { notes: 'Newer', body_stats: { weight: 79 } });
  // Brings the browser's copy up to date, so that it differs from `made_from`. Compared with this
  // copy, the old note and weight would pass for changes.
  await ZvApi.getDiaryDate(DATE);
  // Compared with the day it was made from, the note and the weight of 80 are unchanged, and only
  // the waist is new. So only the waist may reach the server.
  const change = { ...noChange(), notes: 'Old', body_stats: { weight: 80, waist: 90 }, made_from };
  await ZvApi.saveDiaryDate(DATE, change);
  expect(await ann.get(`/diary/${DATE}`)).toMatchObject({
    notes: 'Newer',
    body_stats: { weight: 79, waist: 90 },
  });
});

test('an older answer never hides a newer change', async () => {
  const { faults, requests, connect, ZvApi, addDiaryItem } = await startBrowser();
  const release = faults.hold('GET /api/diary/:date', 1);
  const early = ZvApi.getDiaryDate(DATE);
  await vi.waitFor(() => expect(requests(`GET /api/diary/${DATE}`)).toHaveLength(1));
  // Bun is added while the read from before it is still open. The late answer may know nothing of
  // Bun.
  await addDiaryItem(food('Bun'), 0, DATE);
  release();
  expect(names((await early).items)).toEqual(['Bun']);
  connect(false);
  // The late answer was also kept as a copy, so the copy is checked on its own, without the
  // server.
  expect(names((await ZvApi.getDiaryDate(DATE)).items)).toEqual(['Bun']);
});

test('exercise and fasts can be logged without a connection', async () => {
  const { ann, connect, ZvApi, flushOutbox } = await startBrowser();
  const entry = { date: DATE, name: 'Run', kcal: 300 };
  const run = await ZvApi.createActivity(entry);
  await ZvApi.createActivity({ ...entry, date: '2026-03-06' });
  await ZvApi.getActivityRange('2026-03-01', '2026-03-31');
  await ZvApi.getActivitySum(DATE);
  connect(false);
  await ZvApi.updateActivity(run.id, { kcal: 320 });
  await ZvApi.createActivity({ ...entry, name: 'Swim', kcal: 100 });
  // This day was never asked for by itself. It has to come from the range that was read.
  expect(await ZvApi.getActivity('2026-03-06')).toMatchObject([{ kcal: 300 }]);
  // The run of 300, corrected to 320, and the swim of 100 make 420. The sum was read without a
  // policy before, so the figures for this one are worked out here, and `_stale` marks them as not
  // coming from the server.
  expect(await ZvApi.getActivitySum(DATE, 'additive')).toEqual({
    manual: 420,
    wearable: 0,
    effective: 420,
    policy: 'additive',
    _stale: true,
  });

  const fast = await ZvApi.post<Fast>('/api/fasts/start', { goal_hours: 18 });
  // The fast started above is still waiting in the outbox, so `start` finds it there and refuses a
  // second one.
  await expect(ZvApi.post('/api/fasts/start')).rejects.toThrow('A fast is already in progress.');
  await ZvApi.post(`/api/fasts/${fast.id}/end`);
  // Null says that no fast is running. An error would mean that nothing is known, but here a fast
  // was started in this browser.
  expect(await ZvApi.get('/api/fasts/active')).toBeNull();
  connect(true);
  expect(await flushOutbox()).toBe(true);
  expect(await ann.get(`/activity/sum/${DATE}`)).toMatchObject({ manual: 420 });
  const [ended, ...others]: Fast[] = await ann.get('/fasts');
  // Start and end were queued separately and must arrive as one finished fast, with the goal that
  // was asked for.
  expect([ended!.goal_hours, typeof ended!.end_at, others]).toEqual([18, 'string', []]);
  expect(await ZvApi.get(`/api/fasts?limit=5`)).toMatchObject([{ id: ended!.id }]);
});

test('without a connection the app says "no fast" only if it has read the fasts', async () => {
  const { connect, ZvApi } = await startBrowser();
  const paths = ['/api/fasts/active', '/api/fasts?limit=365'];
  const ask = () => Promise.all(paths.map((path) => ZvApi.get(path)));
  connect(false);
  for (const path of paths)
    await expect(ZvApi.get(path)).rejects.toThrow('You need to be online for this.');
  connect(true);
  await ask();
  connect(false);
  // The same requests failed before the server had answered once. Now its empty answers are
  // remembered, so null and an empty list are facts and not guesses.
  expect(await ask()).toEqual([null, []]);
});

test('after a change of server, an old id doesn’t open another person’s data', async () => {
  const { connect, addDiaryItem, pendingCount } = await startBrowser();
  const { currentUser, keepAccount, keepLocalUser, showPerson } = await import('@/app/session');
  const { getSetting, setSetting } = await import('@/app/settings');
  const ann = get(currentUser)!;
  // Switches the page to a variant of Ann and reports what that person finds: the number of
  // waiting changes and a setting kept on this device.
  async function found(user: Partial<CurrentUser>) {
    keepAccount({ ...ann, ...user });
    showPerson({ ...ann, ...user });
    return [await pendingCount(), getSetting('aiApiKey')];
  }
  connect(false);
  setSetting('aiApiKey', 'secret');
  await addDiaryItem(food('Bun'), 0, DATE);
  keepLocalUser({ setUserId: false });
  expect(await pendingCount()).toBe(0);
  // Bob has Ann's old id, as can happen on a new server, but his name and creation time differ. He
  // must find nothing of hers.
  expect(await found({ username: 'bob', created_at: 'later' })).toEqual([0, null]);
  // Here the id is new, but the name matches apart from its capital letter, so Ann gets her data
  // back.
  expect(await found({ id: 99, username: 'Ann', created_at: 'later' })).toEqual([1, 'secret']);
  // The name has changed now, but id and creation time are those under which she was found just
  // before, so she is still recognised.
  expect(await found({ id: 99, username: 'anna', created_at: 'later' })).toEqual([1, 'secret']);
});

test('if the browser’s storage is full, changes need the server', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const { connect, ZvApi, addDiaryItem } = await startBrowser();
  await ZvApi.getDiaryDate(DATE);
  const { put } = IDBObjectStore.prototype;
  // Only the outbox is full. Other stores go on working through the original `put`, so copies of
  // answers can still be kept.
  vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(function (
    this: IDBObjectStore,
    row,
  ) {
    if (this.name === 'outbox') throw new DOMException('Full', 'QuotaExceededError');
    return put.call(this, row);
  });
  // With a connection, the entry goes to the server although it couldn't be queued first.
  await addDiaryItem(food('Bun'), 0, DATE);
  connect(false);
  // Without one, there is nowhere to put the change. It has to fail openly, since a silent success
  // would lose the entry.
  await expect(addDiaryItem(food('Tea'), 0, DATE)).rejects.toThrow(
    'You need to be online for this.',
  );
  expect(names((await ZvApi.getDiaryDate(DATE)).items)).toEqual(['Bun']);
});

test('changes and photos from before the first account are sent by the person who signs in', async () => {
  const { ann, signIn, connect, addDiaryItem, ...browser } = await startBrowser();
  const { ZvApi, flushOutbox, photosSent } = browser;
  // Without this id the browser is in the state before anybody has signed in, so what follows
  // belongs to nobody yet.
  localStorage.removeItem('hv:userId');
  connect(false);
  const imgUrl = await ZvApi.uploadImage(new File(['GIF89a of a bun'], 'bun.gif'));
  await addDiaryItem({ ...food('Bun'), imgUrl }, 0, DATE);
  connect(true);
  await signIn('ann');
  expect(await flushOutbox()).toBe(true);
  await photosSent();
  const { items } = await ann.get(`/diary/${DATE}`);
  // Fetching the picture from the address in the server's entry proves two things: the photo was
  // uploaded, and the entry no longer points to a local address.
  expect(await (await fetch(ann.url + items[0].imgUrl)).text()).toBe('GIF89a of a bun');
});

test('waiting changes of an earlier version are sent in today’s form', async () => {
  const { parcelsOf } = await import('./parcels');
  const { fromLastVersion } = await import('./last-version');
  const data = { id: -5, imgUrl: '/uploads/1.jpg', categories: ['Fruit'], updated_at: 'long ago' };
  // There is no `made`, which is how `fromLastVersion` recognises an old entry. It derives the
  // time from `at`, so 0 becomes the first moment of 1970.
  const kept = { type: 'catalog', table: 'foods', id: -5, action: 'create', data, seq: 1, at: 0 };
  const [parcel] = parcelsOf([fromLastVersion(kept as never)]);
  // The time made from `at` replaces the unreadable `updated_at`, the image address gets the
  // server's field name, and the first category is also sent alone.
  expect(parcel?.content).toEqual({
    client_id: -5,
    server_id: null,
    client_key: undefined,
    img_url: '/uploads/1.jpg',
    category: 'Fruit',
    categories: ['Fruit'],
    updated_at: '1970-01-01T00:00:00.000Z',
    deleted_at: null,
  });
});

test('a day that an earlier version has stored is sent with each change', async () => {
  const { ann, ZvApi, flushOutbox } = await startBrowser();
  await ann.put(`/diary/${DATE}`, { items: [{ uuid: 'bun', meal: 0, ...food('Bun') }] });
  await ZvApi.getDiaryDate(DATE);
  const { openOfflineDb } = await import('./database');
  const at = Date.now();
  const items = [
    { uuid: 'bun', meal: 1, ...food('Bun'), updatedAt: '1970-01-01T00:00:00.001+00:00' },
  ];
  // The item itself is dated 1970 and would lose against the server's Bun in meal 0. The time
  // under `corrected` makes it the newer one, so its move to meal 1 counts.
  const stored = {
    type: 'diary',
    date: DATE,
    at,
    note_at: at,
    corrected: { bun: at },
    day: { items, water: [], body_stats: { weight: 80 }, notes: 'Mine' },
  };
  const db = await openOfflineDb();
  // Writes past the outbox functions, as a tab with the old page would, so the entry is converted
  // when it is read.
  await db.write(['outbox'], (store) => store.objectStore('outbox').put(stored as never));
  const mine = { items: [{ meal: 1 }], body_stats: { weight: 80 }, notes: 'Mine' };
  expect(await ZvApi.getDiaryDate(DATE)).toMatchObject(mine);
  expect(await flushOutbox()).toBe(true);
  expect(await ann.get(`/diary/${DATE}`)).toMatchObject(mine);
});

test('measurements and estimates can be read without a connection, for any range', async () => {
  const { ann, connect, faults, ZvApi } = await startBrowser();
  const weight = { source: 'withings', metric_type: 'weight_kg' };
  await ann.post('/sync/push', {
    wellness: [
      { ...weight, date: '2026-03-04', value: 81 },
      { ...weight, date: DATE, value: 80 },
    ],
  });
  await ZvApi.getReadings('2026-03-01', DATE);
  // The second, narrower read must not push out what the wider one has brought.
  await ZvApi.getReadings(DATE, DATE);
  faults.answer('GET /api/goals/adaptive-tdee', 200, { ready: true, tdee: 2750 }, 1);
  await ZvApi.get(`/api/goals/adaptive-tdee?date=${DATE}`);

  connect(false);
  // The range reaches beyond what was read, and the two known days inside it are still shown.
  expect(await ZvApi.getReadings('2026-03-04', '2026-03-09')).toEqual({
    withings: { '2026-03-04': { weight_kg: 81 }, [DATE]: { weight_kg: 80 } },
  });
  // No reading is known for these days. An empty answer would claim that there are none, so the
  // call fails as offline instead.
  await expect(ZvApi.getReadings('2026-03-06', '2026-03-09')).rejects.toMatchObject({
    offline: true,
  });
  // The estimate was fetched for another date. Offline, the last known one is given rather than
  // none.
  expect(await ZvApi.get('/api/goals/adaptive-tdee?date=2026-03-09')).toMatchObject({
    tdee: 2750,
  });
});

test('an entry that is on its way when all data is deleted is deleted, too', async () => {
  const { ann, faults, ZvApi, addDiaryItem } = await startBrowser();
  faults.delay('PUT /api/diary/:date', 500, 1);
  const eaten = addDiaryItem(food('Oats'), 0, DATE);
  // Waits until the entry has really left the page, because the deletion must meet it on its way.
  await vi.waitFor(() => expect(faults.requests.at(-1)).toMatchObject({ method: 'PUT' }));
  // If the deletion overtook the delayed entry, the server would store Oats after everything had
  // been deleted. So it has to wait for that answer.
  await ZvApi.del('/api/data');
  await eaten;
  expect((await ann.get(`/diary/${DATE}`)).items).toEqual([]);
});

test('a day that is too large for a proxy is named, and holds nothing else back', async () => {
  const { ann, connect, ZvApi, addDiaryItem, flushOutbox, offlineState } = await startBrowser();
  await ZvApi.getDiaryDate(DATE);
  connect(false);
  await addDiaryItem(food('Bun'), 0, DATE);
  await ZvApi.createFood(food('Oats'));
  connect(true);
  const { fetch } = globalThis;
  // Stands in for a proxy that turns away any body containing Bun. Sent in one push, Oats would be
  // turned away along with it, so the two have to travel apart for Oats to arrive.
  vi.stubGlobal('fetch', async (path: string, options?: RequestInit) =>
    String(options?.body).includes('Bun')
      ? new Response('<h1>Request Entity Too Large</h1>', { status: 413 })
      : fetch(path, options),
  );
  expect(await flushOutbox()).toBe(false);
  expect(names(await ann.get('/foods'))).toEqual(['Oats']);
  // The proxy's page says nothing about the cause, so the message has to name the day that the
  // person can make smaller.
  expect(get(offlineState).error).toMatch(/March 5, 2026 is larger/);
});

test('what the app has guessed doesn’t count as a change of a newcomer, but is sent', async () => {
  const { ann, connect, saveSettings, flushOutbox, ...offline } = await startBrowser();
  const { guessSettings, setSetting } = await import('@/app/settings');
  connect(false);
  guessSettings({ weightUnit: 'kg' });
  await saveSettings(['weightUnit', 'guessed'], async () => {});
  // Compares the count read from the outbox with the one in the state, as both must leave out the
  // guess.
  const counted = async () => [await offline.pendingCount(), get(offline.offlineState).pending];
  expect(await counted()).toEqual([0, 0]);
  setSetting('waterUnit', 'ml');
  await saveSettings(['waterUnit'], async () => {});
  expect(await counted()).toEqual([1, 1]);
  connect(true);
  expect(await flushOutbox()).toBe(true);
  // Both units arrive, so the guess was waiting all along although it wasn't counted.
  expect(await ann.get('/settings')).toMatchObject({ weightUnit: 'kg', waterUnit: 'ml' });
});

// Runs with and without a use of the storage between the sign-out and the clean-up, because such a
// use must not make the browser forget whose copies are to be deleted.
test.each([false, true])('after a sign-out in another tab no foods are left here', async (asks) => {
  const { connect, ZvApi, forgetLastCopies, pendingCount } = await startBrowser();
  await ZvApi.createFood(food('Oats'));
  await ZvApi.getFoods();
  const id = localStorage.getItem('hv:userId')!;
  // Imitates the other tab, which takes the id away without this page being told.
  localStorage.removeItem('hv:userId');
  // Something may need this browser's storage before it hears of the sign-out.
  if (asks) await pendingCount();
  await forgetLastCopies();
  // Puts the same person back, so that copies which had survived would be found. Offline, the read
  // can only fail if they are gone.
  localStorage.setItem('hv:userId', id);
  connect(false);
  await expect(ZvApi.getFoods()).rejects.toThrow();
});
