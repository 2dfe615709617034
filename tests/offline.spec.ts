/*
 * Checks that diary changes made while the server is unreachable, slow or answering nonsense stay
 * on the screen and reach the server later. The tests usually wait for the seeded Oats first,
 * which proves that the day has been read, then break the connection or set a fault, log something
 * and mend it again. The final check often reads ann's day from the server with a separate client,
 * polling because the page sends its changes in its own time. Whatever a screen needs must be
 * loaded before the connection goes.
 */
import type { Page } from '@playwright/test';
import { addDays, localDateStr } from '@/domain/dates';
import type { DiaryDay, DiaryItem, Food } from '@/domain/records';
import { expect, test } from './journey';

const today = localDateStr(new Date());
const oats: DiaryItem = { uuid: 'oats', meal: 0, name: 'Oats', nutrition: { calories: 370 } };
/**
 * The page belongs to ann. Tests that call `signUp('ann')` get a client for the same account and
 * so see what the page has sent.
 */
const morning = { days: [{ date: today, items: [oats] }], account: 'ann' };

const meal = (page: Page, name: string) => page.getByRole('region', { name, exact: true });
const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name });
const waiting = (page: Page, text: string | RegExp) => page.getByTitle(text).first();

/**
 * Returns as soon as the entry is on the screen, which says nothing about whether the server has
 * it. Tests that need that have to ask the server.
 */
async function logEnergy(page: Page, name: string, kcal: string) {
  await button(page, `Quick calories for ${name}`).click();
  await page.getByRole('dialog').getByLabel('Energy').fill(kcal);
  await page.getByRole('dialog').getByRole('button', { name: 'Add', exact: true }).click();
  await expect(meal(page, name)).toContainText(`${kcal} kcal`);
}

test('a food that was added without a connection stays the same food afterwards, also on an open list', async ({
  open,
  server,
}) => {
  const app = await open('web', morning);
  const { page } = app;
  const ann = await server.signUp('ann');
  // The code of these screens has to be loaded now, because without a connection it can't be.
  for (const [path, title] of [
    ['foods/edit/', 'Add Food'],
    ['foods', 'Foods'],
    ['', 'Diary'],
  ]) {
    // The diary comes last in the list, so the test goes on from there.
    await page.goto(`${server.url}/#/${path}`);
    await expect(page.getByRole('heading', { level: 1, name: title })).toBeVisible();
  }
  await expect(meal(page, 'Breakfast')).toContainText('Oats');

  await app.goOffline();
  await button(page, 'Add food to Lunch').first().click();
  await button(page, 'Add New').click();
  await expect(page.getByLabel('Name *')).toBeFocused();
  // The line break presses Enter, which moves on to the next field. The three values thus fill
  // three fields in a row, beginning with the name and ending with the 240 kcal.
  for (const value of ['Soup', '300', '240']) await page.keyboard.type(`${value}\n`);
  await button(page, 'Save').click();
  await expect(meal(page, 'Lunch')).toContainText(/Soup.*240/s);
  await expect(waiting(page, /changes are waiting/)).toBeVisible();
  // The list is opened while the food is known only to this browser, and stays open while the
  // connection returns.
  await button(page, 'Add food to Dinner').first().click();
  await expect(button(page, /^Soup/)).toBeVisible();

  await app.goOnline();
  // Once the server has the food, the row on the open list is older than the food's id there.
  // Tapping it must still log that same food.
  await expect.poll(async () => (await ann.get('/foods')).length).toBe(1);
  await button(page, /^Soup/).click();
  await button(page, 'Add to Diary').click();
  await expect(meal(page, 'Dinner')).toContainText(/Soup.*240/s);
  await expect(waiting(page, /waiting/)).toBeHidden();

  const [soup, ...furtherFoods]: Food[] = await ann.get('/foods');
  const { items }: DiaryDay = await ann.get(`/diary/${today}`);
  // A second Soup here would mean that the food was sent twice or created again by the tap.
  expect(furtherFoods).toEqual([]);
  // Oats was seeded without a food. Both Soup entries, the one from before the connection returned
  // and the one from after it, must name the same food.
  expect(items.map((item) => item.food_server_id)).toEqual([undefined, soup!.id, soup!.id]);
});

test('the diary opens while the server is away, with its last data and unsent changes', async ({
  open,
  server,
}) => {
  const { page } = await open('web', morning);
  await expect(meal(page, 'Breakfast')).toContainText('Oats');
  // The pattern covers all methods and paths of the API but not the page itself, which can
  // therefore still be reloaded.
  const heal = server.faults.loseAnswer('* /api/*');
  await logEnergy(page, 'Lunch', '500');
  // The API can't help after this reload, so both entries have to come from what the browser has
  // kept.
  await page.reload();
  await expect(meal(page, 'Breakfast')).toContainText('Oats');
  await expect(meal(page, 'Lunch')).toContainText('500 kcal');

  heal();
  await logEnergy(page, 'Dinner', '600');
  const ann = await server.signUp('ann');
  const kcal = async () =>
    ((await ann.get(`/diary/${today}`)) as DiaryDay).items.map((item) => item.nutrition.calories);
  // Compares the whole list, so a 500 that was sent again after a lost answer and stored twice
  // would fail too.
  await expect.poll(kcal).toEqual([370, 500, 600]);
});

test('closing the page before the server has answered loses nothing', async ({ open, server }) => {
  const { page } = await open('web', morning);
  await expect(meal(page, 'Breakfast')).toContainText('Oats');
  const heal = server.faults.answer('PUT /api/diary/:date', 503, '<h1>Not now</h1>');
  // Three seconds are meant to be longer than the steps up to the reload, so the page is left
  // while its write is still unanswered.
  const away = server.faults.delay('PUT /api/diary/:date', 3000);
  await logEnergy(page, 'Lunch', '500');
  await expect(meal(page, 'Lunch')).toContainText('500 kcal');
  await page.reload();
  heal();
  away();
  await expect(meal(page, 'Lunch')).toContainText('500 kcal');
  const ann = await server.signUp('ann');
  // Oats and the one new entry; a third would mean that the repeated write was counted twice.
  await expect.poll(async () => (await ann.get(`/diary/${today}`)).items.length).toBe(2);
});

test('whatever the diary shows is still there after a reload, however slow the server is', async ({
  open,
  server,
}) => {
  const { page } = await open('web', morning);
  await expect(meal(page, 'Breakfast')).toContainText('Oats');
  const heal = server.faults.delay('* /api/*', 800);
  const meals = ['Lunch', 'Dinner', 'Snacks'];
  for (const name of meals) {
    // `logEnergy` can't be used here, because the observer has to be in place between filling in
    // the form and tapping Add.
    await button(page, `Quick calories for ${name}`).click();
    await page.getByRole('dialog').getByLabel('Energy').fill('123');
    // The script taps faster than a person could.
    await meal(page, name).evaluate((section) =>
      new MutationObserver(() => {
        // Reloads at the first change that shows the number, so an entry that is displayed before
        // it is kept would be lost.
        if (section.textContent!.includes('123')) location.reload();
      }).observe(section, { subtree: true, childList: true, characterData: true }),
    );
    // Starts to listen before the tap, as the reload may be over by the time the click returns.
    const reloaded = page.waitForEvent('load');
    await page.getByRole('dialog').getByRole('button', { name: 'Add', exact: true }).click();
    await reloaded;
    await expect(meal(page, name)).toContainText('123 kcal');
  }
  heal();
  const ann = await server.signUp('ann');
  // Oats and one entry for each of the three meals.
  await expect.poll(async () => (await ann.get(`/diary/${today}`)).items.length).toBe(4);
});

test('entries from another device show after coming back to the page or the diary @chromium', async ({
  open,
  server,
}) => {
  const { page } = await open('web', morning);
  const ann = await server.signUp('ann');
  const logElsewhere = (name: string, place: number) =>
    ann.put(`/diary/${today}`, { items: [{ ...oats, uuid: name, name, meal: place }] });
  await expect(meal(page, 'Breakfast')).toContainText('Oats');
  await logElsewhere('Soup', 1);
  // The event is sent by hand, so the page acts as if it had been shown again without really being
  // hidden. Below, focus is tried in the same way with a new entry.
  await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')));
  await expect(meal(page, 'Lunch')).toContainText('Soup');
  await logElsewhere('Tea', 3);
  await page.evaluate(() => dispatchEvent(new Event('focus')));
  await expect(meal(page, 'Snacks')).toContainText('Tea');
  await page.evaluate(() => (location.hash = '#/goals'));
  // The next entry must be written only after the diary has gone, so that coming back is what
  // brings it in.
  await expect(meal(page, 'Lunch')).toBeHidden();
  await logElsewhere('Pie', 2);
  await page.goBack();
  await expect(meal(page, 'Dinner')).toContainText('Pie');
});

test('a day that couldn’t be read says so, takes entries, and loads later by itself', async ({
  open,
  server,
}) => {
  const days = [
    ...morning.days,
    { date: addDays(today, -1), items: [{ ...oats, name: 'Porridge' }] },
  ];
  const { page } = await open('web', { ...morning, days });
  await expect(meal(page, 'Breakfast')).toContainText('Oats');
  // Set after today has been read and before yesterday is opened, so yesterday is a day the page
  // has never seen.
  const heal = server.faults.answer('* /api/*', 502, '<h1>Bad gateway</h1>');
  await button(page, 'Previous Day').click();
  await expect(page.getByRole('alert')).toBeVisible();
  await logEnergy(page, 'Lunch', '500');
  // The logged entry must not make the day look complete while its other entries are still
  // unknown.
  await expect(page.getByRole('alert')).toBeVisible();
  heal();
  // Nothing is tapped or reloaded after healing. The entries from the server have to join the one
  // logged meanwhile, not replace it.
  await expect(meal(page, 'Breakfast')).toContainText('Porridge');
  await expect(meal(page, 'Lunch')).toContainText('500 kcal');
  await expect(page.getByRole('alert')).toBeHidden();
});

test('a browser that has only shown the diary can still search foods without a connection', async ({
  open,
  server,
}) => {
  const foods = [{ name: 'Apple', nutrition: { calories: 52 } }];
  const app = await open('web', { ...morning, foods });
  // Tells whether the page has asked for the recipes, which here happens without opening the list
  // of foods.
  const recipes = () => server.faults.requests.some(({ path }) => path.includes('recipes=1'));
  await expect.poll(recipes).toBe(true);
  // The code of this screen is loaded some seconds after the diary.
  await app.page.waitForFunction(() => {
    const fetched = performance.getEntriesByType('resource') as PerformanceResourceTiming[];
    // `responseEnd` and `performance.now()` count from the same start, so they can be compared.
    // The wait ends when the code of the list has been fetched and nothing has finished loading
    // for half a second.
    const last = Math.max(...fetched.map(({ responseEnd }) => responseEnd));
    return fetched.some(({ name }) => /FoodsPage.*js/.test(name)) && performance.now() > last + 500;
  });
  await app.goOffline();
  await button(app.page, 'Add food to Lunch').first().click();
  await expect(button(app.page, /^Apple/)).toBeVisible();
});

test('if a web page answers every request, nothing is lost and nobody is signed out', async ({
  open,
  server,
}) => {
  const { page } = await open('web', morning);
  await expect(meal(page, 'Breakfast')).toContainText('Oats');
  // A 404 usually means that something doesn't exist. With a web page as its body it must not be
  // taken to mean that the day is empty or the session over.
  const heal = server.faults.answer('* /api/*', 404, '<html>Restarting…</html>');
  await logEnergy(page, 'Lunch', '500');
  await page.reload();
  await expect(meal(page, 'Breakfast')).toContainText('Oats');
  await expect(meal(page, 'Lunch')).toContainText('500 kcal');
  heal();
  const ann = await server.signUp('ann');
  const count = async () => (await ann.get(`/diary/${today}`)).items.length;
  await expect.poll(count, { timeout: 15_000 }).toBe(2);
  // A password field would show that the app had signed ann out.
  await expect(page.getByLabel('Password')).toHaveCount(0);
});

test('changes of a day in two tabs without a connection are joined', async ({ open, server }) => {
  const app = await open('web', morning);
  const { page } = app;
  // A page of the same context shares cookies and storage with the first, so it is ann's second
  // tab and not a second device.
  const other = await page.context().newPage();
  await other.goto(server.url);
  for (const tab of [page, other]) await expect(meal(tab, 'Breakfast')).toContainText('Oats');
  // The code of what a tap opens is fetched after the first screen.
  await other.waitForLoadState('networkidle');
  await app.goOffline();
  await logEnergy(page, 'Lunch', '500');
  await logEnergy(other, 'Dinner', '600');
  // The change must be waiting before the connection returns, or it might be sent directly and
  // nothing would have to be joined.
  await expect(waiting(page, /changes are waiting/)).toBeVisible();
  await app.goOnline();
  // Both tabs must show both entries, including the one that was made in the other tab.
  for (const tab of [page, other]) {
    await expect(meal(tab, 'Lunch')).toContainText('500 kcal');
    await expect(meal(tab, 'Dinner')).toContainText('600 kcal');
  }
  const ann = await server.signUp('ann');
  await expect.poll(async () => (await ann.get(`/diary/${today}`)).items.length).toBe(3);
});
