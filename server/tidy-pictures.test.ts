/*
 * Runs the deletion of unused pictures day by day on a pretended clock, beside a running server
 * that shares its folder and database. Pictures are uploaded over HTTP and put to use in a food, a
 * diary and a profile, and then lose their users one after the other. A second test lets the disk
 * fill up during an upload.
 */
import { open, readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { DAY } from '@/domain/lengths-of-time';
import { serve, type Client } from '../tests/support/serve';
import { Accounts } from './accounts';
import { AppConfig } from './app-config';
import { openDatabase, Sql } from './database';
import { Secrets } from './secrets';
import { deleteUnusedPictures } from './tidy-pictures';

test('a picture is deleted only after nobody’s data has contained it for a month', async () => {
  const server = await serve();
  const { folder } = server;
  const sql = new Sql(openDatabase(folder));
  const config = new AppConfig(sql, new Secrets(folder));
  const accounts = new Accounts(sql, config);
  let day = 0;
  /** Lets the server run until this day. */
  async function tidy(last: number): Promise<void> {
    // `day` outlives the call, so the next one goes on where this one stopped, with one run for
    // each day.
    for (; day <= last; day++)
      await deleteUnusedPictures({ accounts, config, folder, sql }, Date.now() + day * DAY);
  }

  async function upload({ url, headers }: Client): Promise<string> {
    const body = new FormData();
    // The random number gives each picture its own bytes.
    body.set('file', new File([`GIF89a${Math.random()}`], 'photo.gif'));
    return (await (await fetch(`${url}/api/upload`, { method: 'POST', headers, body })).json()).url;
  }
  const isThere = async (picture: string) => (await fetch(server.anybody.url + picture)).ok;

  const avatarOfNobody = await upload(server.anybody);
  // Nobody has an account yet, and 41 daily runs leave the picture there.
  await tidy(40);
  expect(await isThere(avatarOfNobody)).toBe(true);

  const [ada, ben] = [await server.signUp('Ada'), await server.signUp('Ben')];
  const [bread, soup, face, cake] = [
    await upload(ben),
    await upload(ben),
    await upload(ben),
    await upload(ben),
  ];
  const { id } = await ben.post('/foods', { name: 'Bread', img_url: bread });
  await ben.send('PATCH', `/foods/${id}/share`, { visibility: 'group' });
  await ada.post(`/foods/${id}/copy`);
  await ben.put('/diary/2026-03-05', { items: [{ uuid: 'a', name: 'Soup', imgUrl: soup }] });
  await ben.put('/auth/profile', { avatar_url: face });
  const cakes = await ben.post('/foods', { name: 'Cake', img_url: cake });
  const left = async () =>
    Promise.all([bread, soup, face, cake].map(async (picture) => +(await isThere(picture))));

  await tidy(80);
  await ben.del(`/foods/${cakes.id}`);
  await tidy(100);
  // The server was off for a year, or its clock was wrong.
  day += 365;
  // The cake has been unused for 20 runs before the gap and 6 after it. The year between mustn't
  // count, or it would be gone.
  await tidy(day + 5);
  expect(await left()).toEqual([1, 1, 1, 1]);
  await ben.del('/auth/me');
  // 11 more runs make 37 for the cake, which is over a month, but only 11 for the soup and the
  // face.
  await tidy(day + 10);
  expect(await left()).toEqual([1, 1, 1, 0]);
  await tidy(day + 30);
  // After 31 further runs these two are gone as well. The bread stays, because Ada's copy of the
  // food still shows it.
  expect(await left()).toEqual([1, 0, 0, 0]);
  sql.database.close();
  await server.stop();
});

test('a picture for which the disk has no room leaves nothing there', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const { anybody, folder, stop } = await serve();
  // Any open file will do: it only leads to the prototype that file handles share, so that `sync`
  // fails for the upload too.
  const file = await open(join(folder, 'secrets.key'));
  await file.close();
  const full = Object.assign(new Error('no space left on device'), { code: 'ENOSPC' });
  vi.spyOn(Object.getPrototypeOf(file), 'sync').mockRejectedValue(full);
  const body = new FormData();
  body.set('file', new File(['GIF89a'], 'photo.gif'));
  const { status } = await fetch(`${anybody.url}/api/upload`, { method: 'POST', body });
  expect([status, await readdir(join(folder, 'uploads'))]).toEqual([500, []]);
  await stop();
});
