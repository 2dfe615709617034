import { rmSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { expect, test, vi } from 'vitest';
import { localId } from '@/domain/ids';
import type { WireFood } from '@/domain/wire';
import { startSignedIn } from '../../../dev/phone/signed-in';

async function start() {
  const phone = await startSignedIn();
  const { ZvApi } = await import('@/data/api');
  const photograph = async (name: string) => {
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
  await ZvApi.createMeal({ name: 'Menu', nutrition: {}, items: [{ ...soup, quantity: 1 }] });
  // The server has the file, and the phone doesn't know.
  faults.loseAnswer('POST /api/sync/push', 1);
  await fullSync(false, true);
  expect(await fullSync(false, true)).toEqual({ ok: true });

  const [food] = await foodsThere();
  expect(await (await fetch(laptop.url + food!.img_url!)).text()).toBe('GIF89a Soup');
  expect(await laptop.get('/meals')).toMatchObject([{ items: [{ imgUrl: food!.img_url }] }]);
  expect(asked('/api/upload').filter(({ path }) => path === '/api/upload')).toHaveLength(1);

  await ZvApi.updateFood(soup.id, { ...soup, name: 'Stew' });
  await vi.waitFor(async () => expect(await foodsThere()).toMatchObject([{ name: 'Stew' }]));
  expect(await foodsThere()).toMatchObject([{ img_url: food!.img_url }]);
});

test('only records with a picture wait for it, and not if the server refuses it', async () => {
  const { ZvApi, photograph, foodsThere, fullSync, faults } = await start();
  const { toasts } = await import('@/app/notices');
  const told = new Map<number, string>();
  toasts.subscribe((shown) => shown.forEach(({ id, message }) => told.set(id, message)));
  await photograph('Soup');
  await ZvApi.createFood({ name: 'Bread', nutrition: {} });
  const names = async () => (await foodsThere()).map(({ name }) => name).sort();

  const heal = faults.answer('POST /api/upload', 502, '<h1>Bad gateway</h1>');
  expect(await fullSync(false, true)).toMatchObject({ ok: false });
  expect(await names()).toEqual(['Bread']);
  heal();
  faults.answer('POST /api/upload', 413, { error: 'This picture is too large.' });
  expect(await fullSync(false, true)).toEqual({ ok: true });
  expect(await names()).toEqual(['Bread', 'Soup']);

  // A proxy says no more than this. Its answer is told once, however often the record changes.
  faults.clear();
  faults.answer('POST /api/upload', 413, '<h1>Request Entity Too Large</h1>');
  const stew = await photograph('Stew');
  expect(await fullSync(false, true)).toEqual({ ok: true });
  expect(await names()).toEqual(['Bread', 'Soup', 'Stew']);
  await ZvApi.updateFood(stew.id, { ...stew, name: 'Goulash' });
  expect(await fullSync(false, true)).toEqual({ ok: true });
  expect([...told.values()]).toEqual([
    expect.stringMatching(/^A photo stays on this phone only.+too large/),
    expect.stringMatching(/^A photo stays on this phone only.+HTTP 413/),
  ]);
});

test('a picture that is too large for one message is sent, and comes back to a server that lost it', async () => {
  const { ZvApi, foodsThere, fullSync, laptop, db, folder } = await start();
  const content = `GIF89a ${'x'.repeat(7_000_000)}`;
  const imgUrl = await ZvApi.uploadImage(new File([content], 'photo.gif'));
  const soup = await ZvApi.createFood({ name: 'Soup', imgUrl, nutrition: {} });
  expect(await fullSync(false, true)).toEqual({ ok: true });
  const path = (await foodsThere())[0]!.img_url!;
  const isThere = async () => (await (await fetch(laptop.url + path)).text()) === content;
  expect(await isThere()).toBe(true);

  const heard = (await db.getMeta('server_heard'))!;
  const longAgo = JSON.stringify({ ...JSON.parse(heard), heard: '2026-01-01T00:00:00.000Z' });
  for (const [key, value] of [
    ['last_sync_at', ''],
    ['server_heard', longAgo],
  ] as const) {
    rmSync(`${folder}/uploads`, { recursive: true });
    await db.dbUpdateFood(localId(soup.id), { ...soup, imgUrl: path });
    await db.setMeta(key, value);
    expect(await fullSync(false, true)).toEqual({ ok: true });
    expect(await isThere()).toBe(true);
  }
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
    vi.waitFor(() => expect(resolveAssetUrl(name)).toContain('/image_cache/'), 10_000);
  expect(await fullSync()).toEqual({ ok: true });
  await isHere(oats);
  expect(resolveAssetUrl(soup)).toBe(laptop.url + soup);
  heal();
  healthy(soup);
  await fullSync();
  await isHere(soup);
  const file = phone.file(`files/image_cache/${resolveAssetUrl(soup).split('/').at(-1)}`);
  expect(await readFile(file, 'utf8')).toBe(`GIF89a ${soup}`);
  expect(asked(oats)).toHaveLength(1);
});

test('pictures that were still missing when the app was closed come after its next start', async () => {
  const { faults, fullSync, db } = await start();
  const { resolveAssetUrl } = await import('@/app/runtime');
  const oats = '/api/proxy/oats.gif';
  faults.answer(`GET ${oats}`, 200, 'GIF89a');
  await db.dbUpsertFromServer('foods', [{ id: 1, name: 'Oats', img_url: oats }] as never);
  expect(await fullSync(true)).toEqual({ ok: true });
  await vi.waitFor(() => expect(resolveAssetUrl(oats)).toContain('/image_cache/'), 10_000);
});

test('a picture’s file keeps the name that earlier versions gave it', async () => {
  await startSignedIn();
  const { cacheName } = await import('@/data/sources/image-cache');
  expect(cacheName('abc')).toBe('22ci.jpg');
  expect(cacheName('https://home/uploads/1.PNG?v=2')).toMatch(/^\w+\.png$/);
});
