import { keepImageCopy, resolveAssetUrl, restoreCachedAssetUrl } from '@/app/runtime';
import type { ServerError } from '@/app/server/request';
import { dbMovePicture, dbUnsentPictures, type PendingRows } from '@/db';
import { phonePicturesIn } from '@/domain/item-image';
import { fileExists, readBase64 } from '@/platform/files';
import { fileOf } from '@/platform/data-url';
import { ask } from './ask';
import type { Tell } from './push';
import type { Task } from './task';

/** Pictures that the server doesn't want, or that are gone: what shows them goes up as it is. */
const unwanted = new Set<string>();

/** A picture's address on the server, which gets the file if it has yet to see it. */
export async function sendPicture(task: Task, address: string): Promise<string> {
  if (!phonePicturesIn(address).length) return address;
  const shown = resolveAssetUrl(address);
  const known = restoreCachedAssetUrl(shown);
  if (known && !phonePicturesIn(known).length) return known;

  const name = address.slice(address.lastIndexOf('/') + 1);
  const path = `uploads/${name}`;
  if (!(await fileExists(path))) return address;
  const kind = name.slice(name.lastIndexOf('.') + 1).replace('jpg', 'jpeg');
  const form = new FormData();
  form.append('file', fileOf(`data:image/${kind};base64,${await readBase64(path)}`, name));
  const { url } = await ask<{ url: string }>(task, 'POST', '/api/upload', form);
  await keepImageCopy(url, shown);
  return url;
}

/** What the server itself says no to, it will never take. */
const isRefused = (error: ServerError) =>
  !error.isPassing && !!(error.cause as ServerError | undefined)?.reason;

/**
 * Pictures of this phone go up as files, and every row that shows one learns its new address. Answers
 * what went wrong: all that shows no picture can go up all the same.
 */
export async function sendPictures(task: Task, tell: Tell): Promise<Error | undefined> {
  let failure: Error | undefined;
  const pictures = await dbUnsentPictures();
  for (const [place, picture] of pictures.entries()) {
    tell('pictures', place + 1, pictures.length);
    if (!task.current() || failure) break;
    if (unwanted.has(picture)) continue;
    try {
      const address = await sendPicture(task, picture);
      if (address === picture) unwanted.add(picture);
      else await dbMovePicture(picture, address, task.current);
    } catch (error) {
      if (isRefused(error as ServerError)) unwanted.add(picture);
      else failure = error as Error;
    }
  }
  return failure;
}

const waits = (row: unknown) => phonePicturesIn(row).some((picture) => !unwanted.has(picture));

/** Without the rows whose pictures have yet to go up. */
export const withoutWaiting = (rows: PendingRows): PendingRows => ({
  ...rows,
  foods: rows.foods.filter(({ img_url }) => !waits(img_url)),
  meals: rows.meals.filter(({ img_url, items }) => !waits([img_url, items])),
  diary: rows.diary.filter(({ items }) => !waits(items)),
});
