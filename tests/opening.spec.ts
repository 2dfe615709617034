/*
 * Checks how the app starts and how it reacts to its surroundings: a phone's back button, links
 * and network, a second tab, and a sudden kill. Most tests go through `open`, but the last one
 * starts the phone as a process of its own, so that it can kill it and read the database file left
 * behind. There `saveForEver` writes rows from within the page until the phone is killed, and the
 * test compares the table with the page's counter.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { DatabaseSync } from '@photostructure/sqlite';
import { expect, test, ways } from './journey';

for (const way of ways)
  test(`the app opens with the diary (${way})`, async ({ open }) => {
    const { page } = await open(way);
    await expect(page.getByRole('heading', { name: 'Diary' })).toBeVisible();
  });

test('a phone’s back button, links, network and sleep reach the app', async ({ open }) => {
  const app = await open('phone with server');
  const { page } = app;
  await expect(page.getByRole('heading', { name: 'Diary' })).toBeVisible();

  // Read inside the page, because the app sees the network and the sleep only through these
  // browser values.
  const device = () =>
    page.evaluate(() => ({ online: navigator.onLine, shown: document.visibilityState }));
  await app.goOffline();
  app.pause();
  await expect.poll(device).toEqual({ online: false, shown: 'hidden' });
  await app.goOnline();
  app.resume();
  await expect.poll(device).toEqual({ online: true, shown: 'visible' });

  await app.kill();
  // The link starts the app from nothing, so it has to reach the right screen without a running
  // page to receive it.
  await app.start('zelvora://wellness?withings=connected');
  await expect(page.getByText('Withings connected!')).toBeVisible();
  await expect(page).toHaveURL(/#\/wellness$/);

  await app.pressBack();
  await expect(page).not.toHaveURL(/#\/wellness$/);
  await app.pressBack();
  await app.pressBack();
  await expect(page.getByText('The app is closed.')).toBeVisible();
});

test('when a phone is opened in a second tab, the first one says so', async ({ open }) => {
  const { page } = await open('phone alone');
  const second = await page.context().newPage();
  await second.goto(page.url());
  await expect(second.getByRole('heading', { name: 'Diary' })).toBeVisible();
  await expect(page.getByRole('dialog')).toContainText('This phone is open in another tab.');

  await page.getByRole('button', { name: 'Open it here' }).click();
  // The two tabs have changed places: opening the phone here again takes it away from the second
  // tab.
  await expect(second.getByRole('dialog')).toBeVisible();
  await expect(page.getByRole('dialog')).toBeHidden();
});

test('a phone that is killed while it saves has all that was saved', async ({ browser }) => {
  const folder = await mkdtemp(join(tmpdir(), 'zelvora-phone-'));
  // Can be called again with the same folder, which is how the phone is switched on after the kill
  // with its old data.
  async function switchOn() {
    const phone = spawn(process.execPath, ['--import', 'tsx', 'dev/phone/main.ts'], {
      env: { ...process.env, DATA_DIR: folder, PORT: '0' },
      stdio: ['ignore', 'pipe', 'inherit'],
    });
    const [line] = await once(phone.stdout, 'data');
    const page = await (await browser.newContext()).newPage();
    await page.goto(/http\S+/.exec(String(line))![0]);
    await expect(page.getByRole('heading', { name: 'Zelvora' })).toBeVisible();
    const kill = async () => {
      // SIGKILL can't be caught, so the phone gets no chance to finish or tidy up. Waiting for the
      // exit ensures that it no longer writes to the files.
      phone.kill('SIGKILL');
      await once(phone, 'exit');
    };
    return { page, kill, saved: () => page.evaluate(() => Number(localStorage.getItem('saved'))) };
  }

  const before = await switchOn();
  // Never finishes by itself, so it isn't awaited. The empty catch takes the error that comes when
  // the phone dies under it.
  void before.page.evaluate(saveForEver).catch(() => {});
  await expect.poll(before.saved).toBeGreaterThan(100);
  await before.kill();
  // The page outlives the phone, so its counter can still be read.
  const saved = await before.saved();

  const database = new DatabaseSync(join(folder, 'keptSQLite.db'));
  const { last } = database.prepare('SELECT max(number) AS last FROM entries').get() as Row;
  database.close();
  // The row is written before its number is kept. A kill between the two leaves the table one
  // ahead, but it must never be behind.
  expect([saved, saved + 1]).toContain(last);

  const after = await switchOn();
  // The browser is new, so the number comes from the phone's copy, which may lack the last change.
  expect(await after.saved()).toBeGreaterThanOrEqual(saved - 1);
  await after.kill();
  await rm(folder, { recursive: true });
});

interface Row {
  last: number;
}
interface Shell {
  nativePromise(plugin: string, method: string, options: object): Promise<{ values: unknown[] }>;
}

/**
 * Runs in the page. It saves a row and then stores the row's number in local storage, again and
 * again.
 */
async function saveForEver() {
  const { Capacitor } = window as unknown as { Capacitor: Shell };
  const sql = (method: string, options: object = {}) =>
    Capacitor.nativePromise('CapacitorSQLite', method, { database: 'kept', ...options });
  await sql('createConnection');
  await sql('open');
  await sql('execute', { statements: 'CREATE TABLE entries (number INTEGER)' });
  for (let number = 1; ; number++) {
    // The number may be stored only after the row has been confirmed; the other way round, it
    // could claim a row that was never saved.
    await sql('run', { statement: 'INSERT INTO entries VALUES (?)', values: [number] });
    localStorage.setItem('saved', String(number));
  }
}
