/*
 * Runs the photo queue end to end against a test server whose upload route can be made to refuse,
 * hold or delay. `start` sets up the page and must run before `reopen`, which loads the modules
 * anew and needs the `ann` client from it. Records and photos travel separately, so the tests
 * compare the addresses in the server's records with what can be fetched there, and use
 * `pendingCount` for what still waits in the browser.
 */
import { get } from 'svelte/store';
import { expect, onTestFinished, test, vi } from 'vitest';
import type { Faults } from '../../../tests/support/faults';
import { startBrowser } from '../../../tests/support/signed-in';

const DATE = '2026-03-05';

async function start() {
  const browser = await startBrowser();
  const { ann, ZvApi } = browser;
  const photograph = async (name: string) => {
    // The type says JPEG but the bytes begin as a GIF. `named` in photos.ts looks at the leading
    // bytes alone, so neither file name nor type decides the kind.
    const photo = new File([`GIF89a of ${name}`], 'photo.jpg', { type: 'image/jpeg' });
    return ZvApi.createFood({ name, imgUrl: await ZvApi.uploadImage(photo), nutrition: {} });
  };
  const foodsThere = (): Promise<{ name: string; img_url: string }[]> => ann.get('/foods');
  /** Returns what other devices see in place of a food's photo. */
  const seenAt = async (url: string) => (await fetch(ann.url + url)).text();
  const { toasts } = await import('@/app/notices');
  const told = new Map<number, string>();
  // The store hands over its whole list on every change. Keying by id counts a notice once, and
  // keeps it after it has left the list.
  toasts.subscribe((shown) => shown.forEach(({ id, message }) => told.set(id, message)));
  return { ...browser, photograph, foodsThere, seenAt, told };
}

/** Opens the page again, or another tab. */
async function reopen({ ann }: Awaited<ReturnType<typeof startBrowser>>) {
  // Later imports get fresh module state, such as empty maps, while functions taken from the
  // earlier page keep theirs. Both work on the same browser storage, as two tabs do.
  vi.resetModules();
  const { currentUser, showPerson } = await import('@/app/session');
  onTestFinished(() => currentUser.set(null));
  const offline = await import('.');
  offline.wireOffline();
  // The person comes from the server's answer to this client, so passing another `ann` opens the
  // page as somebody else.
  showPerson((await ann.get('/auth/me')).user);
  return { ...offline, ZvApi: (await import('@/data/api')).ZvApi };
}

const UPLOAD = 'POST /api/upload';
/**
 * Starts a fault and returns the function that ends it.
 */
type Trouble = (faults: Faults) => () => void;

// The second column is the notice the person should see. A held request has neither succeeded nor
// failed, so that case expects none.
test.each<[string, RegExp | undefined, Trouble]>([
  ['too large', /^A photo is larger.+413/, (faults) => faults.answer(UPLOAD, 413, '<h1>No</h1>')],
  ['a full disk', /^A photo is still.+500/, (faults) => faults.answer(UPLOAD, 500, '<h1>No</h1>')],
  ['a sign-in page', /^A photo is still/, (faults) => faults.answer(UPLOAD, 200, '<h1>Who?</h1>')],
  ['no answer', undefined, (faults) => faults.hold(UPLOAD)],
])(
  'if something before the server has only "%s" for photos, all else is saved at once, and they follow',
  async (name, message, trouble) => {
    const { photograph, foodsThere, seenAt, told, ...browser } = await start();
    const { ann, faults, ZvApi, addDiaryItem, pendingCount, offlineState } = browser;
    const heal = trouble(faults);
    const soup = await photograph('soup');
    await addDiaryItem({ ...soup, quantity: 1 }, 0, DATE);
    // Read without waiting: the food must have reached the server by now, though its photo has
    // not.
    const imgUrl = (await foodsThere())[0]!.img_url;
    expect((await ann.get(`/diary/${DATE}`)).items).toMatchObject([{ name: 'soup', imgUrl }]);
    // The server has nothing at this address yet, so the page has to show its own stored copy
    // through an object URL.
    expect((await ZvApi.getFoods())[0]!.imgUrl).toMatch(/^blob:/);
    // Whoever signs out hears that something is missing on the server.
    expect(await pendingCount()).toBe(1);
    if (message) {
      await vi.waitFor(() => expect(told.size).toBe(1));
      expect([...told.values()]).toEqual([expect.stringMatching(message)]);
      // A failing photo must not make the app count as offline, or the other records would stop
      // too.
      await vi.waitFor(() => expect(get(offlineState)).toMatchObject({ online: true, pending: 1 }));
    }

    heal();
    // After a 413 the photo goes out from a newly opened page. In the other cases the same page
    // has to deliver it.
    if (name === 'too large') await reopen(browser);
    await vi.waitFor(async () => expect(await seenAt(imgUrl)).toBe('GIF89a of soup'));
    await vi.waitFor(async () => expect(await pendingCount()).toBe(0));
    // Repeated attempts must not repeat the notice. This listens to the first page's notices, not
    // to those of a reopened one.
    expect(told.size).toBe(message ? 1 : 0);
  },
);

test('photos wait for their own person, and go when they sign out', async () => {
  const { photograph, foodsThere, seenAt, ...browser } = await start();
  const { connect, signIn, pendingCount, clearOffline, requests } = browser;
  connect(false);
  await photograph('soup');
  expect(await pendingCount()).toBe(1);
  const ben = await signIn('ben');
  connect(true);
  // Ben opens the page in the same browser, where Ann's photo still lies. He must neither count it
  // nor send it, although the connection is back.
  const there = await reopen({ ...browser, ann: ben });
  expect(await there.pendingCount()).toBe(0);
  expect(requests(UPLOAD)).toEqual([]);

  await signIn('ann');
  const { ZvApi, ...back } = await reopen(browser);
  await vi.waitFor(async () => expect(await foodsThere()).toHaveLength(1));
  const { img_url } = (await foodsThere())[0]!;
  await vi.waitFor(async () => expect(await seenAt(img_url)).toBe('GIF89a of soup'));

  connect(false);
  await ZvApi.uploadImage(new File(['GIF89a of tea'], 'tea.gif'));
  expect(await back.pendingCount()).toBe(1);
  // The first page clears and the reopened one counts, so the photo has to be gone from the shared
  // storage, not just from one page's memory.
  await clearOffline();
  expect(await back.pendingCount()).toBe(0);
});

test('photos that wait are gone with all data, except the person’s own picture', async () => {
  const { faults, photograph, ZvApi, seenAt, pendingCount, photosSent } = await start();
  const heal = faults.answer(UPLOAD, 500, '<h1>No</h1>');
  await photograph('soup');
  const avatar_url = await ZvApi.uploadImage(new File(['GIF89a of Ann'], 'ann.gif'));
  const { showPerson } = await import('@/app/session');
  showPerson((await ZvApi.updateProfile({ avatar_url })).user);
  // Soup and the profile picture both wait. Deleting all data drops the first, which leaves 1.
  expect(await pendingCount()).toBe(2);
  await ZvApi.del('/api/data');
  expect(await pendingCount()).toBe(1);
  heal();
  await photosSent();
  expect(await seenAt(avatar_url)).toBe('GIF89a of Ann');
});

/**
 * The name is fixed beforehand, so the address is known without an upload.
 */
const tea = { name: '1767225600000-0123456789abcdef.gif', text: 'GIF89a of tea' };

test('a tab sends the photo of another one that was closed', async () => {
  const { seenAt, ...browser } = await start();
  const { currentPerson, ZvApi } = await reopen(browser as never);
  const own = await ZvApi.uploadImage(new File(['GIF89a of soup'], 'soup.gif'));
  // Waits until the page's own photo has arrived, so that its sending can't be what carries the
  // next one along.
  await vi.waitFor(async () => expect(await seenAt(own)).toBe('GIF89a of soup'));

  const { storePhoto } = await import('./photo-store');
  const bytes = await new Blob([tea.text]).arrayBuffer();
  // Skips `keepPhoto`, which would show the photo and call `sendPhotos` at once. So it lies there
  // as if a closed tab had left it.
  await storePhoto({ person: currentPerson(), name: tea.name, bytes });
  document.dispatchEvent(new Event('visibilitychange'));
  await vi.waitFor(async () => expect(await seenAt(`/uploads/${tea.name}`)).toBe(tea.text));
});

test('when a server gets accounts, its first person still sees photos that wait', async () => {
  const { ann, connect, ZvApi, wireOffline } = await start();
  const { user } = await ann.get('/auth/me');
  const { accountChanged, forgetPerson, keepAccount, showPerson } = await import('@/app/session');
  // The photo is stored while no person is known, and has to pass to the account that appears
  // afterwards.
  forgetPerson();
  connect(false);
  wireOffline();
  const url = await ZvApi.uploadImage(new File([tea.text], 'tea.gif'));
  keepAccount(user);
  accountChanged();
  showPerson(user);
  const { resolveAssetUrl } = await import('@/app/runtime');
  // The connection is still off, so a blob address can only come from the copy in this browser.
  await vi.waitFor(() => expect(resolveAssetUrl(url)).toMatch(/^blob:/));
});

test('photos that an earlier version has left as text are taken out before anything is sent', async () => {
  const { connect, ZvApi, ...browser } = await start();
  const { foodsThere, seenAt, requests } = browser;
  const textOf = (name: string) => `data:image/gif;base64,${btoa(`GIF89a of ${name}`)}`;
  connect(false);
  // Two old forms are set up: soup has its photo inside the record, while tea's record has an
  // address and its photo waits in an entry of its own.
  await ZvApi.createFood({ name: 'soup', imgUrl: textOf('soup'), nutrition: {} });
  const name = '1767225600000-0123456789abcdef.gif';
  await ZvApi.createFood({ name: 'tea', imgUrl: `/uploads/${name}`, nutrition: {} });
  const db = await (await import('./database')).openOfflineDb();
  const body = { picture: textOf('tea'), name };
  // `isLate` recognises such an entry by this type and path. Its photo must keep the name in the
  // body, because the tea record already points there.
  const late = { type: 'request', kind: 'a photo', key: name, method: 'POST', path: '/api/upload' };
  await db.write(['outbox'], (transaction) =>
    transaction.objectStore('outbox').put({ ...late, body, at: 0 } as never),
  );
  connect(true);
  await reopen(browser as never);
  await vi.waitFor(async () => expect(await foodsThere()).toHaveLength(2));
  for (const food of await foodsThere())
    await vi.waitFor(async () => expect(await seenAt(food.img_url)).toBe(`GIF89a of ${food.name}`));
  expect(JSON.stringify(requests('POST /api/sync/push'))).not.toContain('data:');
});

test('photos that are uploaded at once are made smaller, too, if a proxy finds them too large', async () => {
  const { ZvApi, faults, foodsThere, seenAt } = await start();
  const refuse = (times?: number) => faults.answer(UPLOAD, 413, '<h1>No</h1>', times);
  const imgUrl = `data:image/gif;base64,${btoa(tea.text)}`;
  // One refusal, then the second attempt passes. The data URL has 22 + 20 = 42 characters, far
  // below `LARGEST`, and a small GIF is returned unchanged, so the same text arrives.
  refuse(1);
  await ZvApi.importData({ foodList: [{ name: 'tea', imgUrl, nutrition: {} }] });
  expect(await seenAt((await foodsThere())[0]!.img_url)).toBe(tea.text);

  // This browser can't store any.
  vi.stubGlobal('indexedDB', undefined);
  const upload = () => ZvApi.uploadImage(new File([tea.text], 'tea.gif', { type: 'image/gif' }));
  refuse(1);
  expect(await seenAt(await upload())).toBe(tea.text);
  // Without a count the refusal lasts, so the second attempt fails too and `uploadNow` puts its
  // own message in place of the proxy's page.
  refuse();
  await expect(upload()).rejects.toMatchObject({ reason: 'This picture is too large.' });
});

test('a backup of the server has the photo that was taken just before', async () => {
  const { ZvApi, faults, requests } = await start();
  // Without the delay the upload could be over before the check that no backup has been requested
  // yet.
  faults.delay(UPLOAD, 500);
  await ZvApi.uploadImage(new File([tea.text], 'tea.gif'));
  const { createBackup } = await import('@/data/api/full-backup');
  const made = createBackup();
  await vi.waitFor(() => expect(requests(UPLOAD)).toHaveLength(1));
  expect(requests('POST /api/full-backup')).toEqual([]);
  await made;
  expect(requests('POST /api/full-backup')).toHaveLength(1);
});
