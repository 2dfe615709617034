import { keepImageCopy, resolveAssetUrl, restoreCachedAssetUrl } from '@/app/runtime';
import type { ServerError } from '@/app/server/request';
import { dbMovePicture, dbUnsentPictures, dbUnsentUploads, getMeta, type PendingRows } from '@/db';
import { phonePicturesIn, uploadsIn } from '@/domain/item-image';
import { fileExists, ownPathOf } from '@/platform/files';
import { openFile } from '@/platform/large-files';
import { ask } from './ask';
import type { Tell } from './push';
import { CURSOR } from './take';
import type { Task } from './task';

/**
 * Pictures that never reach the server, each with the reason that it gave, or none where the phone has
 * no copy: what shows them goes up as it is.
 */
const unwanted = new Map<string, string>();

/** Pictures of another server that this one has yet to get. */
const lacking = new Set<string>();

/** For somebody who was promised that all of it goes up. */
export const picturesLeftOut = (): ReadonlyMap<string, string> => unwanted;

const nameOf = (address: string) => address.slice(address.lastIndexOf('/') + 1);

/** Answers the address under which the server has the file; with `before`, that of another server if it can. */
async function upload(task: Task, path: string, before = ''): Promise<string> {
  const name = nameOf(path);
  const type = `image/${name.slice(name.lastIndexOf('.') + 1).replace('jpg', 'jpeg')}`;
  const file = await openFile(path);
  const form = new FormData();
  form.append('file', new File([await file.read(0, file.size)], name, { type }));
  if (before) form.append('name', nameOf(before));
  return (await ask<{ url: string }>(task, 'POST', '/api/upload', form)).url;
}

/** A picture's address on the server, which gets the file if it has yet to see it. */
export async function sendPicture(task: Task, address: string): Promise<string> {
  if (!phonePicturesIn(address).length) return address;
  const shown = resolveAssetUrl(address);
  const known = restoreCachedAssetUrl(shown);
  if (known && !phonePicturesIn(known).length) return known;

  const path = `uploads/${nameOf(address)}`;
  if (!(await fileExists(path))) return address;
  const url = await upload(task, path);
  await keepImageCopy(url, shown);
  return url;
}

/** The same for one that lay on another server, or on this one before it lost it. */
async function bringPicture(task: Task, address: string): Promise<string> {
  const shown = resolveAssetUrl(address);
  const path = await ownPathOf(shown);
  if (!path || !(await fileExists(path))) {
    unwanted.set(address, '');
    return address;
  }
  const url = await upload(task, path, address);
  if (url !== address) await keepImageCopy(url, shown);
  return url;
}

/**
 * A server that has told this phone nothing yet may be another one than that of the pictures, or have
 * lost them.
 */
async function findLacking(task: Task): Promise<string[]> {
  lacking.clear();
  const shown = (await getMeta(CURSOR)) ? [] : await dbUnsentUploads();
  if (!shown.length) return [];
  const names = shown.map(nameOf);
  // One that can't say is given all of them.
  const { missing } = await ask<{ missing: string[] }>(task, 'POST', '/api/upload/missing', {
    names,
  }).catch(() => ({ missing: names }));
  const isMissing = new Set(missing);
  for (const address of shown) if (isMissing.has(nameOf(address))) lacking.add(address);
  return [...lacking];
}

/** What the server itself says no to, it will never take. */
const refusalIn = (error: ServerError) =>
  error.offline ? undefined : (error.cause as ServerError | undefined)?.reason;

/**
 * Pictures of this phone go up as files, and every row that shows one learns its new address. Answers
 * what went wrong: all that shows no picture can go up all the same.
 */
export async function sendPictures(task: Task, tell: Tell): Promise<Error | undefined> {
  let failure: Error | undefined;
  async function sendAll(pictures: string[], send: typeof sendPicture): Promise<void> {
    for (const [place, picture] of pictures.entries()) {
      tell('pictures', place + 1, pictures.length);
      if (!task.current() || failure) break;
      if (unwanted.has(picture)) continue;
      try {
        const address = await send(task, picture);
        if (address !== picture) await dbMovePicture(picture, address, task.current);
        else if (phonePicturesIn(picture).length) unwanted.set(picture, '');
      } catch (error) {
        const reason = refusalIn(error as ServerError);
        if (reason) unwanted.set(picture, reason);
        else failure = error as Error;
      }
      if (!failure) lacking.delete(picture);
    }
  }
  await sendAll(await dbUnsentPictures(), sendPicture);
  // What has gone to another server once has its address there by now.
  await sendAll(await findLacking(task), bringPicture);
  return failure;
}

const waits = (row: unknown) =>
  phonePicturesIn(row).some((picture) => !unwanted.has(picture)) ||
  (lacking.size > 0 && uploadsIn(row).some((picture) => lacking.has(picture)));

/** Without the rows whose pictures have yet to go up. */
export const withoutWaiting = (rows: PendingRows): PendingRows => ({
  ...rows,
  foods: rows.foods.filter(({ img_url }) => !waits(img_url)),
  meals: rows.meals.filter(({ img_url, items }) => !waits([img_url, items])),
  diary: rows.diary.filter(({ items }) => !waits(items)),
});
