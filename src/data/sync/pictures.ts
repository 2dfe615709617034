import { showError } from '@/app/notices';
import { keepImageCopy, resolveAssetUrl, restoreCachedAssetUrl } from '@/app/runtime';
import { explain } from '@/app/server/explain';
import type { ServerError } from '@/app/server/request';
import {
  dbMovePicture,
  dbUnsentPictures,
  dbUnsentUploads,
  getMeta,
  setMeta,
  type PendingRows,
} from '@/db';
import { phonePicturesIn, uploadsIn } from '@/domain/item-image';
import { DAY } from '@/domain/lengths-of-time';
import { fromJson } from '@/domain/wire';
import { translate } from '@/i18n';
import { now } from '@/platform/clock';
import { fileExists, ownPathOf } from '@/platform/files';
import { openFile } from '@/platform/large-files';
import { ask } from './ask';
import { heardQuery } from './heard';
import type { OnPushProgress } from './push';
import { PULLED_UP_TO } from './take';
import type { Task } from './task';

/**
 * Pictures that are never sent, each with the server's reason. The reason is empty if the phone has
 * no copy. Records with such a picture are sent as they are.
 */
const unwanted = new Map<string, string>();

/** Pictures from another server that the current one doesn't have yet. */
const lacking = new Set<string>();

/** The key under which the phone stores which refused pictures its person has heard of. */
const TOLD = 'refused_pictures';

/** Returns the reasons for refused pictures that nobody has been told yet. Each is returned once. */
async function newRefusals(): Promise<string[]> {
  const told = fromJson<string[]>(await getMeta(TOLD), []);
  const news = [...unwanted].filter(([picture, reason]) => reason && !told.includes(picture));
  if (news.length)
    await setMeta(TOLD, JSON.stringify([...told, ...news.map(([picture]) => picture)]));
  return news.map(([, reason]) => reason);
}

/** Tells the person which pictures stay on this phone, because the server refuses them. */
export async function tellRefusals(): Promise<void> {
  const [reason, ...others] = await newRefusals();
  if (reason) showError(translate('sync.photos_refused', { count: others.length + 1, reason }));
}

/** Used to tell people what is missing after all their data was to be sent. */
export async function picturesLeftOut(): Promise<ReadonlyMap<string, string>> {
  await newRefusals();
  return unwanted;
}

const nameOf = (address: string) => address.slice(address.lastIndexOf('/') + 1);

/**
 * Uploads a file and returns its address on the server. `before` is its address on another server,
 * which it keeps if possible.
 */
async function upload(task: Task, path: string, before = ''): Promise<string> {
  const name = nameOf(path);
  const type = `image/${name.slice(name.lastIndexOf('.') + 1).replace('jpg', 'jpeg')}`;
  const file = await openFile(path);
  const form = new FormData();
  form.append('file', new File([await file.read(0, file.size)], name, { type }));
  if (before) form.append('name', nameOf(before));
  return (await ask<{ url: string }>(task, 'POST', '/api/upload', form)).url;
}

/**
 * Returns the address of a picture on the server, and uploads the picture if the server doesn't
 * have it.
 */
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

/**
 * Uploads a picture from another server, or one that this server has lost, if there is a copy on
 * this phone.
 */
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

/** After a month a server deletes pictures that only a phone which is away still uses. */
const LONG = 14 * DAY;
async function wasAway(): Promise<boolean> {
  const heard = new URLSearchParams(await heardQuery()).get('heard');
  return now().getTime() - Date.parse(heard ?? '') > LONG;
}

/**
 * Returns the pictures that the server lacks. It is asked only if it has never sent anything to this
 * phone, because it may be a new one or have lost its pictures, or if the phone was away for long.
 */
async function findLacking(task: Task): Promise<string[]> {
  // If an upload has failed, the rest is still due, although the server has answered since.
  const isDue = lacking.size > 0 || !(await getMeta(PULLED_UP_TO)) || (await wasAway());
  lacking.clear();
  const shown = isDue ? await dbUnsentUploads() : [];
  if (!shown.length) return [];
  const names = shown.map(nameOf);
  // A server that can't answer this gets all of them.
  const { missing } = await ask<{ missing: string[] }>(task, 'POST', '/api/upload/missing', {
    names,
  }).catch(() => ({ missing: names }));
  const isMissing = new Set(missing);
  for (const address of shown) if (isMissing.has(nameOf(address))) lacking.add(address);
  return [...lacking];
}

/**
 * Returns why a picture was refused. It would be refused again. If it is too large, a proxy before
 * the server may have said so, which gives no reason.
 */
const refusalIn = (error: ServerError) =>
  !error.offline && (error.status === 413 || (error.cause as ServerError | undefined)?.reason)
    ? explain(error)
    : undefined;

/**
 * Uploads the pictures of this phone and puts their new addresses into all records. Returns the
 * error if that fails, because records without pictures can be sent all the same.
 */
export async function sendPictures(
  task: Task,
  onProgress: OnPushProgress,
): Promise<Error | undefined> {
  let failure: Error | undefined;
  async function sendAll(pictures: string[], send: typeof sendPicture): Promise<void> {
    for (const [place, picture] of pictures.entries()) {
      onProgress('pictures', place + 1, pictures.length);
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
  // This comes second, because the pictures that were just uploaded have an address on this server
  // by now.
  await sendAll(await findLacking(task), bringPicture);
  return failure;
}

const waits = (row: unknown) =>
  phonePicturesIn(row).some((picture) => !unwanted.has(picture)) ||
  (lacking.size > 0 && uploadsIn(row).some((picture) => lacking.has(picture)));

/** Leaves out records whose pictures aren't uploaded yet. */
export const withoutWaiting = (rows: PendingRows): PendingRows => ({
  ...rows,
  foods: rows.foods.filter(({ img_url }) => !waits(img_url)),
  meals: rows.meals.filter(({ img_url, items }) => !waits([img_url, items])),
  diary: rows.diary.filter(({ items }) => !waits(items)),
});
