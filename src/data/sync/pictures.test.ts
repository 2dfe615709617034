/*
 * Runs the sync of pictures from end to end: a phone that is signed in stores records and photos,
 * `laptop` reads and writes the same data on the server, and `faults` makes single routes fail.
 * Records don't wait for their pictures, so a sync may succeed while a file is still on its way.
 * That is why the tests check the result of `fullSync` first and wait for the file with
 * `vi.waitFor`. Modules of the app are mostly imported inside the tests, after the phone has
 * started.
 */
import { rmSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { get } from 'svelte/store';
import { expect, test, vi } from 'vitest';
import { localId } from '@/domain/ids';
import type { WireFood } from '@/domain/wire';
import { startSignedIn } from '../../../dev/phone/signed-in';
import type { Faults } from '../../../tests/support/faults';

async function start() {
  const phone = await startSignedIn();
  const { ZvApi } = await import('@/data/api');
  const photograph = async (name: string) => {
    // The content begins like a GIF because `nameForServer` derives the name from the first bytes,
    // and gives up a picture whose kind it can't tell. The name inside shows later which picture
    // the server returns.
    const file = new File([`GIF89a ${name}`], 'photo.gif', { type: 'image/gif' });
    const imgUrl = await ZvApi.uploadImage(file);
    return ZvApi.createFood({ name, imgUrl, nutrition: {} });
  };
  const foodsThere = async (): Promise<WireFood[]> => phone.laptop.get('/foods');
  return { ...phone, ZvApi, photograph, foodsThere };
}

test('a picture is sent once, and everything that shows it gets its address', async () => {
  const { ZvApi, photograph, foodsThere, fullSync, faults, asked, laptop } = await start();
  const soup = await photograph('Soup');
  // The item copies the food's picture, so two records show one file and both must get the new
  // address.
  await ZvApi.createMeal({ name: 'Menu', nutrition: {}, items: [{ ...soup, quantity: 1 }] });
  // The server has the file, and the phone doesn't know.
  faults.loseAnswer('POST /api/sync/push', 1);
  // The result isn't checked here, because this sync may fail with the lost answer. The next one
  // has to succeed.
  await fullSync(false, true);
  expect(await fullSync(false, true)).toEqual({ ok: true });

  const [food] = await foodsThere();
  const seen = async () => (await fetch(laptop.url + food!.img_url!)).text();
  await vi.waitFor(async () => expect(await seen()).toBe('GIF89a Soup'));
  expect(await laptop.get('/meals')).toMatchObject([{ items: [{ imgUrl: food!.img_url }] }]);
  // Only the exact path counts, because `bringLacking` posts to `/api/upload/missing`, which is no
  // upload.
  expect(asked('/api/upload').filter(({ path }) => path === '/api/upload')).toHaveLength(1);

  // `soup` was returned before the sync, so this update brings back the address of that time. The
  // server must still keep the one it has.
  await ZvApi.updateFood(soup.id, { ...soup, name: 'Stew' });
  await vi.waitFor(async () => expect(await foodsThere()).toMatchObject([{ name: 'Stew' }]));
  expect(await foodsThere()).toMatchObject([{ img_url: food!.img_url }]);
});

test('a picture is sent right after its record, because the app may be put away then', async () => {
  const { photograph, foodsThere, laptop } = await start();
  // No sync is asked for here: storing the food has to be enough to send both the record and the
  // file.
  await photograph('Soup');
  await vi.waitFor(async () => expect(await foodsThere()).toHaveLength(1));
  const { img_url } = (await foodsThere())[0]!;
  const seen = async () => (await fetch(laptop.url + img_url!)).text();
  await vi.waitFor(async () => expect(await seen()).toBe('GIF89a Soup'));
});

/** Returns what the person is told, each message once for each time. */
async function listen(): Promise<Map<number, string>> {
  const { toasts } = await import('@/app/notices');
  const told = new Map<number, string>();
  // The store passes the whole list at each change. The id keeps a message that is still shown
  // from counting twice, while the same words under a new id count again.
  toasts.subscribe((shown) => shown.forEach(({ id, message }) => told.set(id, message)));
  return told;
}

test('a picture that the server refuses holds nothing back, and is told once', async () => {
  const { ZvApi, photograph, foodsThere, fullSync, faults } = await start();
  const told = await listen();
  await photograph('Soup');
  faults.answer('POST /api/upload', 413, { error: 'This picture is too large.' });
  expect(await fullSync(false, true)).toEqual({ ok: true });
  expect(await foodsThere()).toMatchObject([{ name: 'Soup' }]);

  // A proxy says no more than this. Its answer is told once, however often the record changes.
  faults.clear();
  faults.answer('POST /api/upload', 413, '<h1>Request Entity Too Large</h1>');
  const stew = await photograph('Stew');
  expect(await fullSync(false, true)).toEqual({ ok: true });
  expect(await foodsThere()).toMatchObject([{ name: 'Soup' }, { name: 'Stew' }]);
  // The record goes up again, but its picture is in `unwanted` by now, which `sendAll` leaves out.
  // A third message would break the exact list below.
  await ZvApi.updateFood(stew.id, { ...stew, name: 'Goulash' });
  expect(await fullSync(false, true)).toEqual({ ok: true });
  expect([...told.values()]).toEqual([
    expect.stringMatching(/^A photo stays on this phone only.+too large/),
    expect.stringMatching(/^A photo stays on this phone only.+HTTP 413/),
  ]);
});

// Each case returns the function that ends its trouble, so one body serves all three. The sign-in
// page comes with status 200, so the status alone must not count as proof that a picture has
// arrived.
test.each<[string, (faults: Faults) => () => void]>([
  ['a full disk', (faults) => faults.answer('POST /api/upload', 500, '<h1>No space left</h1>')],
  ['a sign-in page', (faults) => faults.answer('POST /api/upload', 200, '<h1>Who are you?</h1>')],
  ['no answer', (faults) => faults.hold('POST /api/upload')],
])(
  'if something before the server has only %s for photos, everything else is synced, and they follow',
  async (_, trouble) => {
    const { db, photograph, foodsThere, fullSync, faults, laptop, asked } = await start();
    const { syncState } = await import('.');
    const date = '2026-03-05';
    const soup = await photograph('Soup');
    const lunch = { uuid: 'lunch', meal: 1, name: 'Soup', nutrition: {}, imgUrl: soup.imgUrl };
    await db.dbSaveDiaryDate(date, { items: [lunch] });
    // This food comes from the other side, so the test also shows that the pull still works while
    // photos fail.
    await laptop.post('/foods', { name: 'Bread' });

    const heal = trouble(faults);
    expect(await fullSync(false, true)).toEqual({ ok: true });
    expect(get(syncState)).toMatchObject({ online: true });
    expect(await laptop.get(`/diary/${date}`)).toMatchObject({ items: [{ uuid: 'lunch' }] });
    expect((await db.dbGetFoods()).map(({ name }) => name).sort()).toEqual(['Bread', 'Soup']);
    // Whoever deletes the phone's data now loses a photo.
    expect(await db.dbCountUnsynced()).toBe(1);

    // The address is final before the file is there, because `nameForServer` chooses it on the
    // phone.
    const address = (await foodsThere()).find(({ name }) => name === 'Soup')!.img_url!;
    // Counted before the trouble ends: when the picture follows, no record may need another push.
    const pushes = asked('/api/sync/push').length;
    heal();
    await fullSync(false, true);
    await vi.waitFor(async () => expect(await db.dbCountUnsynced()).toBe(0), 60_000);
    expect(await (await fetch(laptop.url + address)).text()).toBe('GIF89a Soup');
    expect(asked('/api/sync/push')).toHaveLength(pushes);
  },
  120_000,
);

test('a photo that fails for now is told once, and sent after the app was closed', async () => {
  const { photograph, faults, asked, restart, fullSync, laptop } = await start();
  const heal = faults.answer('POST /api/upload', 500, { error: 'The disk is full.' });
  const told = await listen();
  await photograph('Soup');
  expect(await fullSync(false, true)).toEqual({ ok: true });
  await vi.waitFor(() => expect(told.size).toBe(1));
  // The first failure starts a pause of a minute, but `sendPictures` ignores it if somebody asks.
  // So there is a second upload, and still only one message.
  expect(await fullSync(false, true)).toEqual({ ok: true });
  await vi.waitFor(() => expect(asked('/api/upload')).toHaveLength(2));

  // From here on the reopened app's own `db` and `fullSync` are used. The waiting picture comes
  // from the database, while the pause was only in memory.
  const { db, ...reopened } = await restart();
  expect([...told.values()]).toEqual([
    expect.stringMatching(/^A photo is still only.+disk is full/),
  ]);
  heal();
  await reopened.fullSync(true, true);
  await vi.waitFor(async () => expect(await db.dbCountUnsynced()).toBe(0));
  const [{ img_url }] = await laptop.get('/foods');
  expect(await (await fetch(laptop.url + img_url)).text()).toBe('GIF89a Soup');
});

test('a picture that is too large for one message is sent, and comes back to a server that lost it', async () => {
  const { ZvApi, foodsThere, fullSync, laptop, db, folder } = await start();
  const content = `GIF89a ${'x'.repeat(7_000_000)}`;
  const imgUrl = await ZvApi.uploadImage(new File([content], 'photo.gif'));
  const soup = await ZvApi.createFood({ name: 'Soup', imgUrl, nutrition: {} });
  expect(await fullSync(false, true)).toEqual({ ok: true });
  const path = (await foodsThere())[0]!.img_url!;
  // Compares the whole text of 7,000,007 characters, so a lost piece would show.
  const isThere = async () => (await (await fetch(laptop.url + path)).text()) === content;
  await vi.waitFor(async () => expect(await isThere()).toBe(true));

  const heard = (await db.getMeta('server_heard'))!;
  const longAgo = JSON.stringify({ ...JSON.parse(heard), heard: '2026-01-01T00:00:00.000Z' });
  for (const [key, value] of [
    ['last_sync_at', ''],
    ['server_heard', longAgo],
  ] as const) {
    // The records stay on the server and only the files go. `rmSync` throws if the folder is
    // absent, so the second round relies on the first having waited for the picture's return.
    rmSync(`${folder}/uploads`, { recursive: true });
    await db.dbUpdateFood(localId(soup.id), { ...soup, imgUrl: path });
    await db.setMeta(key, value);
    expect(await fullSync(false, true)).toEqual({ ok: true });
    await vi.waitFor(async () => expect(await isThere()).toBe(true));
  }
  // The file came back under its old name, so records that show it need no change.
  expect(await foodsThere()).toMatchObject([{ img_url: path }]);
});

test('pictures show without a connection, and a web page is never stored as one', async () => {
  const { laptop, fullSync, faults, asked, phone } = await start();
  const { resolveAssetUrl } = await import('@/app/runtime');
  const [oats, soup] = ['/api/proxy/oats.gif', '/api/proxy/soup.gif'];
  const healthy = (name: string) => faults.answer(`GET ${name}`, 200, `GIF89a ${name}`);
  healthy(oats);
  const heal = faults.answer(`GET ${soup}`, 200, '<h1>Welcome to our hotel</h1>');
  await laptop.post('/foods', { name: 'Oats', img_url: oats });
  const item = { meal: 0, name: 'Soup', nutrition: {}, imgUrl: soup };
  const items = ['a', 'b'].map((uuid) => ({ ...item, uuid }));
  await laptop.put('/diary/2026-03-05', { items });

  const isHere = (name: string) =>
    vi.waitFor(() => expect(resolveAssetUrl(name)).toContain('/image_cache/'));
  expect(await fullSync()).toEqual({ ok: true });
  await isHere(oats);
  // Until a real picture is stored, the address still leads to the server.
  expect(resolveAssetUrl(soup)).toBe(laptop.url + soup);
  heal();
  healthy(soup);
  await fullSync();
  await isHere(soup);
  const file = phone.file(`files/image_cache/${resolveAssetUrl(soup).split('/').at(-1)}`);
  expect(await readFile(file, 'utf8')).toBe(`GIF89a ${soup}`);
  // The second sync must not load again what is already here.
  expect(asked(oats)).toHaveLength(1);
});

test('a picture that comes later than its record is looked for again', async () => {
  const { laptop, fullSync, asked, faults } = await start();
  const { resolveAssetUrl } = await import('@/app/runtime');
  const oats = '/api/proxy/oats.gif';
  const arrive = faults.answer(`GET ${oats}`, 404, {});
  await laptop.post('/foods', { name: 'Oats', img_url: oats });
  expect(await fullSync()).toEqual({ ok: true });
  // The first try has to meet the 404 before the picture arrives, or nothing would be looked for
  // again. No other sync follows: `cachePictures` tries again by itself, after 5 seconds, then 10,
  // then 20.
  await vi.waitFor(() => expect(asked(oats)).toHaveLength(1));
  arrive();
  faults.answer(`GET ${oats}`, 200, 'GIF89a');
  await vi.waitFor(() => expect(resolveAssetUrl(oats)).toContain('/image_cache/'));
});

test('pictures that were still missing when the app was closed come after its next start', async () => {
  const { faults, fullSync, db } = await start();
  const { resolveAssetUrl } = await import('@/app/runtime');
  const oats = '/api/proxy/oats.gif';
  faults.answer(`GET ${oats}`, 200, 'GIF89a');
  // Written straight into the database, so `noteNews` never hears of this food. The pictures are
  // looked for only because `mayHavePictures` is true at the start.
  await db.dbUpsertFromServer('foods', [{ id: 1, name: 'Oats', img_url: oats }] as never);
  expect(await fullSync(true)).toEqual({ ok: true });
  await vi.waitFor(() => expect(resolveAssetUrl(oats)).toContain('/image_cache/'));
});

test('a picture’s file keeps the name that earlier versions gave it', async () => {
  await startSignedIn();
  const { cacheName } = await import('@/data/sources/image-cache');
  // A name worked out differently would no longer match files stored earlier. Without an ending in
  // the address it is `.jpg`; below, `.PNG?v=2` becomes `.png`.
  expect(cacheName('abc')).toBe('22ci.jpg');
  expect(cacheName('https://home/uploads/1.PNG?v=2')).toMatch(/^\w+\.png$/);
});
