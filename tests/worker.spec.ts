/*
 * Checks in a browser what the service worker does for the app: opening it without a connection,
 * storing files and answers, switching to a newer version and following a server to another path.
 * The tests first load the page and wait with pageIsStored, because a worker that isn't in control
 * yet can't answer for the server. Then they cut the connection, hold or delay answers, or change
 * what is served, and look at the page or its caches. Some use the server they are given, while
 * others start one with a path or build of their own and stop it at the end.
 */
import { createHash } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Page } from '@playwright/test';
import { Hono } from 'hono';
import { localDateStr } from '@/domain/dates';
import type { DiaryItem } from '@/domain/records';
import { listen } from '../server/listen';
import { builtPage, servePage, typeOf } from '../server/page';
import { serve } from './support/serve';
import { deployment } from './builds';
import { expect, test } from './journey';
import { photo } from './photos';

// pageIsStored waits for a worker in control, which a browser that blocks workers would never
// have.
test.use({ serviceWorkers: 'allow' });
// Each test waits until the browser has fetched the whole page.
test.describe.configure({ timeout: 150_000 });

const today = localDateStr(new Date());
const oats: DiaryItem = { uuid: 'oats', meal: 0, name: 'Oats', nutrition: { calories: 370 } };
const heading = (page: Page, name: string) => page.getByRole('heading', { level: 1, name });
const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true });

/** Waits until the browser has the whole page. Before that, the page comes from the server. */
const pageIsStored = (page: Page) =>
  page.waitForFunction(() => navigator.serviceWorker.controller?.state === 'activated');

test('under a base path the app opens without a connection, and signing in with a provider reaches the server @chromium', async ({
  page,
  context,
}) => {
  const server = await serve('/zelvora', builtPage());
  const home = server.anybody.url;
  await page.goto(`${home}/`);
  await expect(heading(page, 'Diary')).toBeVisible();
  await pageIsStored(page);

  await context.setOffline(true);
  await page.reload();
  await expect(heading(page, 'Diary')).toBeVisible();
  await page.goto(`${home}/#/goals`);
  await expect(heading(page, 'Goals')).toBeVisible();
  await page.goto(`${home}/#/settings/categories`);
  await page.getByTitle('Pick an emoji label').click();
  await page.getByRole('combobox', { name: 'Search' }).fill('heart');
  await expect(page.getByRole('option', { name: 'red heart' })).toBeVisible();
  // Only the names in the browser's language are stored. They stand in for those in the app's.
  const names = (url: string) => fetch(url).then((answer) => answer.text());
  // German names are asked for, and the English "red heart" in the answer shows that the stored
  // file stood in.
  expect(await page.evaluate(names, `${home}/vendor/emoji-de.json`)).toContain('red heart');
  // This address belongs to the server. Without a connection the worker has to say so, since
  // showing the stored app here would hide that the sign-in never began.
  await page.goto(`${home}/api/auth/oidc/login/1`);
  await expect(page.getByText("Can't reach your server")).toBeVisible();

  await context.setOffline(false);
  await page.getByRole('button', { name: 'Try again' }).click();
  // The server lists the path without its base, so "/zelvora" is missing from what is expected.
  await expect
    .poll(() => server.faults.requests.map(({ path }) => path))
    .toContain('/api/auth/oidc/login/1');
  // The help is a page of its own, and its title shows that the worker didn't answer with the app.
  await page.goto(`${home}/help/sign-in.html`);
  await expect(page).toHaveTitle('Signing in to Zelvora');
  await server.stop();
});

test('foreign text in the page never runs as a script, also without a connection @chromium', async ({
  server,
  page,
  context,
  refused,
}) => {
  async function smuggle() {
    await page.evaluate(() => {
      // "data:," is no picture, so loading it fails and would run the handler. A script element
      // put in this way wouldn't run in any case and so would prove nothing.
      const picture = '<img src="data:," onerror="window.smuggled = true">';
      document.body.insertAdjacentHTML('beforeend', picture);
    });
    await expect
      .poll(() => refused.splice(0))
      .toEqual([expect.stringMatching(/inline event handler/)]);
    expect(await page.evaluate(() => 'smuggled' in window)).toBe(false);
  }
  await page.goto(server.url);
  await pageIsStored(page);
  await smuggle();
  await context.setOffline(true);
  await page.reload();
  await expect(heading(page, 'Diary')).toBeVisible();
  // This time the page comes from the browser's store, so the rule against inline scripts has to
  // be stored along with it.
  await smuggle();
});

test('the diary doesn’t wait for a silent server, but shows its late answer', async ({
  server,
  open,
}) => {
  const { page } = await open('web', { days: [{ date: today, items: [oats] }], account: 'ann' });
  await expect(page.getByText('Oats')).toBeVisible();
  await pageIsStored(page);

  const ann = await server.signUp('ann');
  // Written past the page, so the soup is on the server while the browser's copy still has only
  // the oats.
  await ann.put(`/diary/${today}`, { items: [oats, { ...oats, uuid: 'soup', name: 'Soup' }] });
  // Holds the calls to the API until answer() is called. Anything the reloaded page shows before
  // that comes from the browser.
  const answer = server.faults.hold('* /api/*');
  await page.reload();
  await expect(page.getByText('Oats')).toBeVisible({ timeout: 5000 });
  await expect(page.getByText('Soup')).toBeHidden();
  answer();
  await expect(page.getByText('Soup')).toBeVisible();
});

test('a newer version waits until somebody switches to it, and other tabs keep theirs', async ({
  context,
}) => {
  const build = await deployment();
  const server = await serve('', build.dist);
  // Both tabs belong to one context and so share one worker registration. That is why a switch in
  // one could disturb the other.
  const [first, second] = [await context.newPage(), await context.newPage()];
  await first.goto(server.anybody.url);
  await expect(heading(first, 'Diary')).toBeVisible();
  await pageIsStored(first);
  await second.goto(`${server.anybody.url}/#/foods/edit/`);
  // Text that isn't saved would be lost in a reload, so it shows later whether this tab was left
  // alone.
  await second.getByLabel('Name *').fill('Half a so');

  await build.deployNext('next');
  let loads = 0;
  // Counting starts after the first load. Going to another "#" address loads nothing, so only the
  // switch should add to it.
  first.on('load', () => loads++);
  // Stands for somebody coming back to the tab, which makes the page look for a newer version.
  await first.evaluate(() => document.dispatchEvent(new Event('visibilitychange')));
  await first.waitForFunction(
    async () => !!(await navigator.serviceWorker.getRegistration())?.waiting,
  );
  // The strip would push the open screen down, so it comes with the next one.
  await first.waitForTimeout(1000);
  await expect(first.getByText('Update Ready')).toBeHidden();
  // Two screens are opened in each try, because the notice comes only with a change of screen.
  // Goals is the last one, and the checks after the switch rely on that.
  const untilTold = (page: Page) =>
    expect(async () => {
      await page.goto(`${server.anybody.url}/#/foods`);
      await page.goto(`${server.anybody.url}/#/goals`);
      await expect(page.getByText('Update Ready')).toBeVisible({ timeout: 1000 });
    }).toPass();
  await untilTold(first);
  await expect(heading(first, 'Goals')).toBeVisible();

  // The old worker would stay until this picture has arrived.
  const arrive = server.faults.hold('GET /uploads/slow.jpg');
  // The void keeps evaluate from returning anything, so the test goes on while the picture is
  // still under way.
  await first.evaluate(() => void (new Image().src = '/uploads/slow.jpg'));
  await button(first, 'Reload').click();
  await expect(first.locator('meta[name=build]')).toHaveAttribute('content', 'next');
  await expect(heading(first, 'Goals')).toBeVisible();
  // Leaves time for a second reload, which a count taken at once would miss.
  await first.waitForTimeout(2000);
  expect(loads).toBe(1);
  arrive();

  await expect(second.getByLabel('Name *')).toHaveValue('Half a so');
  // The tab with the typed text is told as well and gets its own button, so its reload is left to
  // the person.
  await untilTold(second);
  await expect(button(second, 'Reload')).toBeVisible();
  await server.stop();
  await build.remove();
});

test('after the server has got a path of its own, browsers follow it with what they hold', async ({
  page,
}) => {
  const server = await serve('', builtPage());
  await page.goto(server.anybody.url);
  await pageIsStored(page);
  // The 500 kcal are entered during the restart and expected under the new path later, so the
  // browser has to keep them and bring them there.
  await server.restart(async () => {
    await button(page, 'Quick calories for Lunch').click();
    await page.getByRole('dialog').getByLabel('Energy').fill('500');
    await page.keyboard.press('Enter');
    await expect(page.getByRole('region', { name: 'Lunch' })).toContainText('500 kcal');
  }, '/zelvora');
  // The reload still asks for the old address, and the browser has to end up at the new one by
  // itself.
  await page.reload();
  const home = `${server.anybody.url}/zelvora/`;
  await page.waitForURL(home);
  const diary = () => fetch(`${home}api/diary/${today}`).then((answer) => answer.json());
  await expect.poll(diary).toMatchObject({ items: [{ nutrition: { calories: 500 } }] });
  const workers = () =>
    page.evaluate(async () =>
      (await navigator.serviceWorker.getRegistrations()).map(({ scope }) => scope),
    );
  // The list must hold the new scope alone. A worker left at the old path would go on answering
  // there.
  await expect.poll(workers).toEqual([home]);
  await server.stop();
});

test('browsers follow the server also while a picture is on its way', async ({ page }) => {
  const server = await serve('', builtPage());
  await page.goto(server.anybody.url);
  await pageIsStored(page);
  const picture = `${server.services.openFoodFactsImages}/oats.jpg`;
  // At 90 seconds the picture takes longer than the 30 allowed below, so the move can't succeed by
  // waiting for it.
  server.faults.delay(`GET ${new URL(picture).pathname}`, 90_000);
  // The request isn't awaited, and its failure is swallowed because the reloads may break it off.
  await page.evaluate((url) => void fetch(url).catch(() => {}), picture);
  await server.restart(() => {}, '/zelvora');
  await page.reload();
  // The address is read right after a reload, when the move may still be going on, so the whole
  // step is repeated every three seconds.
  await expect(async () => {
    await page.reload();
    expect(page.url()).toBe(`${server.anybody.url}/zelvora/`);
  }).toPass({ intervals: [3000], timeout: 30_000 });
  await server.stop();
});

test('a changed configuration of the server reaches the browser with a new page', async ({
  page,
}) => {
  let name = 'first';
  let isGuarded = false;
  // Both variables are read anew at each request, so setting them changes what the running server
  // sends. The guard covers only "/index.html", and the other files are still served behind it.
  const app = new Hono()
    .get('/index.html', (c, next) => (isGuarded ? Promise.resolve(c.html('Sign in')) : next()))
    .get('*', (c) =>
      servePage(builtPage(), `self.__ZV_CONFIG__={"services":{"name":"${name}"}}`).fetch(c.req.raw),
    );
  const { url, close } = await listen(app, 0, '127.0.0.1');
  const configured = () => page.evaluate(() => JSON.stringify(window.__ZV_CONFIG__));
  await page.goto(url);
  await pageIsStored(page);
  name = 'second';
  // A proxy's sign-in page must not count as a newer version.
  isGuarded = true;
  await page.reload();
  // The page still starts with its stored configuration, although the server now has another one.
  expect(await configured()).toContain('first');
  const isWaiting = await page.evaluate(async () => {
    const registration = (await navigator.serviceWorker.getRegistration())!;
    await registration.update();
    // update() can settle before the installation has ended. Only after that does an empty
    // "waiting" mean that the version was turned down.
    while (registration.installing) await new Promise((resolve) => setTimeout(resolve, 50));
    return !!registration.waiting;
  });
  expect(isWaiting).toBe(false);
  isGuarded = false;

  await page.evaluate(async () => {
    const registration = (await navigator.serviceWorker.getRegistration())!;
    await registration.update();
    // Has no limit of its own, so if no new version arrives, the test's timeout ends it.
    while (!registration.waiting) await new Promise((resolve) => setTimeout(resolve, 50));
  });
  // The new page is used once the old one is closed. Switching while it is open could fail here,
  // because Chromium may never finish a switch that begins soon after a reload.
  await expect(async () => {
    // Leaving for an empty page closes the last one that uses the old worker, which lets the
    // waiting one take over. That may take a moment, hence the repetition.
    await page.goto('about:blank');
    await page.goto(url);
    expect(await configured()).toContain('second');
  }).toPass();
  await close();
});

test('an interrupted first visit continues later, and stores each file as it was built', async ({
  page,
}) => {
  let isOnline = true;
  let answered = 4;
  const batches: string[] = [];
  const app = new Hono()
    .get('/assets/:name{.+\\.batch}', (c, next) => {
      batches.push(c.req.path);
      // With four answered, the fifth request makes this false and gets a 503 itself, because the
      // route below reads the variable afterwards. The &&= can't turn it on again, so the server
      // stays away until the test says otherwise.
      isOnline &&= batches.length <= answered;
      return next();
    })
    .get('*', (c) =>
      isOnline ? servePage(builtPage(), '').fetch(c.req.raw) : c.text('Away', 503),
    );
  const { url, close } = await listen(app, 0, '127.0.0.1');
  await page.goto(url);
  await expect.poll(() => isOnline, { timeout: 60_000 }).toBe(false);
  // A browser drops a registration whose first installation fails, so its absence shows that the
  // first visit is really over.
  await page.waitForFunction(async () => !(await navigator.serviceWorker.getRegistration()));
  // Empties the list for the second visit and keeps the four that were answered. Those after them
  // got the 503 and may be asked for again.
  const before = batches.splice(0).slice(0, answered);

  // No count exceeds Infinity, so the server stays reachable from now on.
  answered = Infinity;
  isOnline = true;
  await page.reload();
  await pageIsStored(page);
  // Without this, a second visit that asked for nothing at all would pass the next check.
  expect(batches.length).toBeGreaterThan(0);
  expect(batches.filter((batch) => before.includes(batch))).toEqual([]);
  const files = await page.evaluate(async () => {
    const name = (await caches.keys()).find((name) => name.includes('precache'))!;
    const cache = await caches.open(name);
    const read = async (request: Request) => {
      const response = (await cache.match(request))!;
      const digest = await crypto.subtle.digest('SHA-256', await response.arrayBuffer());
      // The padding makes 10 into "0a" and not "a". Otherwise the text wouldn't match the digest
      // that Node makes of the same bytes.
      const hex = Array.from(new Uint8Array(digest), (byte) => byte.toString(16).padStart(2, '0'));
      const type = response.headers.get('Content-Type');
      return { path: new URL(request.url).pathname, type, hash: hex.join('') };
    };
    return Promise.all((await cache.keys()).map(read));
  });
  // An empty or nearly empty cache would let the loop below pass without comparing much.
  expect(files.length).toBeGreaterThan(100);
  for (const { path, type, hash } of files.filter(({ path }) => path !== '/index.html')) {
    // The server is at the root, so the path in an address is also the path in the built folder.
    // Comparing hashes shows that unpacking a batch changed nothing in a file.
    const content = await readFile(join(builtPage(), path));
    expect({ path, type, hash }).toEqual({
      path,
      type: typeOf(path),
      hash: createHash('sha256').update(content).digest('hex'),
    });
  }
  await close();
});

test('pictures and data of products are stored, but no answer with a key in its address', async ({
  server,
  page,
}) => {
  await page.goto(server.url);
  await expect(heading(page, 'Diary')).toBeVisible();
  await pageIsStored(page);
  const picture = `${server.services.openFoodFactsImages}/2000000010014.jpg`;
  const product = `${server.services.openFoodFacts}/api/v3/product/2000000010014`;
  const secret = `${server.services.foodDataCentral}/foods/search?api_key=secret&query=oats`;
  await page.evaluate(
    async ([picture, ...asked]) => {
      // The picture is loaded straight from its own address, the other two through the server's
      // proxy. All three have been answered before the caches are looked at.
      await Object.assign(new Image(), { src: picture }).decode();
      for (const url of asked) await fetch(`/api/proxy?url=${encodeURIComponent(url)}`);
    },
    [picture, product, secret],
  );
  const keptIn = (name: string) =>
    page.evaluate(async (name) => {
      const answers = await (await caches.open(name)).matchAll();
      return answers.map(({ type }) => type);
    }, name);
  // One entry in each cache is the whole proof: the answer with the key would be a second "basic"
  // one. "cors" means the picture's answer is readable, whereas an image's ordinary request to
  // another origin gives an "opaque" one.
  await expect.poll(() => keptIn('off-images-cache')).toEqual(['cors']);
  await expect.poll(() => keptIn('off-api-cache')).toEqual(['basic']);
});

test('a photo that was taken in this browser still shows without a connection', async ({
  open,
}) => {
  const app = await open('web');
  const { page } = app;
  await pageIsStored(page);
  await page.evaluate(() => (location.hash = '#/foods/edit/'));
  await page.getByLabel('Name *').fill('Soup');
  // Waiting starts before the click, since an event that comes earlier than its listener is
  // missed. The same holds for the upload's answer below.
  const chooser = page.waitForEvent('filechooser');
  await button(page, 'Upload').click();
  const buffer = await photo('red', 400, 300);
  await (await chooser).setFiles({ name: 'photo.jpg', mimeType: 'image/jpeg', buffer });
  await expect(page.getByAltText('Food', { exact: true })).toBeVisible();
  const sent = page.waitForResponse(/api.upload/);
  await button(page, 'Save').click();
  // The answer has to be complete before the connection is cut, or the upload itself could fail.
  await (await sent).finished();

  await page.evaluate(() => (location.hash = '#/foods'));
  await expect(page.getByText('Soup')).toBeVisible();
  await app.goOffline();
  await app.reload();
  await expect(page.getByText('Soup')).toBeVisible();
  // A broken picture has a width of 0, so 400 shows that the photo itself was loaded without a
  // connection.
  await expect(page.locator('main img')).toHaveJSProperty('naturalWidth', 400);
});

test('a reached goal is announced in the browser and by the push service @whole-browser', async ({
  server,
  context,
  page,
}) => {
  await context.grantPermissions(['notifications'], { origin: server.url });
  // Runs before the page's own scripts at each load, so the app starts with a goal of at most 400.
  // The 500 kcal entered below go past it.
  await page.addInitScript(() => localStorage.setItem('hv_goals', '{"calories":{"max":400}}'));
  await page.goto(`${server.url}/#/settings/notifications`);
  const push = new URL('/push', server.services.releases).href;
  await page.getByLabel('Push Service').selectOption('ntfy');
  await page.getByLabel('ntfy Server URL').fill(`${push}/ntfy`);
  await page.getByLabel('Topic', { exact: true }).fill('food');
  await page.getByRole('button', { name: 'Send Test' }).click();
  await expect(page.getByText('Test sent')).toBeVisible();
  await page.getByText('Goal Celebrations').click();
  await pageIsStored(page);

  await page.goto(`${server.url}/#/`);
  await page.getByRole('button', { name: 'Quick calories for Lunch' }).click();
  await page.getByRole('dialog').getByLabel('Energy').fill('500');
  await page.getByRole('dialog').getByRole('button', { name: 'Add', exact: true }).click();
  const titles = async () =>
    ((await (await fetch(`${push}/messages`)).json()) as { title: string }[]).map(
      ({ title }) => title,
    );
  // The first message is the test sent from the settings, the second the goal. An announcement
  // made twice would fail here.
  await expect.poll(titles).toEqual(['Zelvora', '🎯 Goal Reached!']);
  const shown = () =>
    page.evaluate(async () => {
      const registration = await navigator.serviceWorker.getRegistration();
      return (await registration!.getNotifications()).map(({ title }) => title);
    });
  // The test message went only to the push service, so the browser shows the goal alone.
  await expect.poll(shown).toEqual(['🎯 Goal Reached!']);
});
