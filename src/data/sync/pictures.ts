import { keepImageCopy, resolveAssetUrl } from '@/app/runtime';
import type { ServerError } from '@/app/server/request';
import {
  dbLatePictures,
  dbMovePicture,
  dbUnsentPictures,
  dbUnsentUploads,
  getMeta,
  type PendingRows,
} from '@/db';
import { phonePicturesIn, uploadsIn } from '@/domain/item-image';
import { DAY, SECOND } from '@/domain/lengths-of-time';
import { now } from '@/platform/clock';
import { ask } from './ask';
import { heardQuery } from './heard';
import { failsAlone, isResting, postpone, rest } from './late-pictures';
import type { OnPushProgress } from './push';
import { unwanted } from './refused-pictures';
import { PULLED_UP_TO } from './take';
import type { Task } from './task';
import { copyOf, nameOf, refusalIn, sendPicture, upload } from './upload-picture';

/** Pictures from another server that the current one doesn't have yet. */
const lacking = new Set<string>();

/**
 * Uploads a picture from another server, or one that this server has lost, if there is a copy on
 * this phone.
 */
async function bringPicture(task: Task, address: string): Promise<string> {
  const path = await copyOf(address);
  if (!path) {
    unwanted.set(address, '');
    return address;
  }
  const url = await upload(task, path, address);
  if (url !== address) await keepImageCopy(url, resolveAssetUrl(address));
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
  const late = await dbLatePictures();
  const shown = isDue ? (await dbUnsentUploads()).filter((address) => !(address in late)) : [];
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

/** In milliseconds. So long the records of a sync wait for their pictures. */
const PATIENCE = 10 * SECOND;

/** Returns the same task, whose requests end after a while. */
function brief(task: Task): Task {
  const end = new AbortController();
  const abort = () => end.abort();
  setTimeout(abort, PATIENCE);
  task.signal.addEventListener('abort', abort);
  return { ...task, signal: end.signal };
}

/**
 * Uploads the pictures of this phone and puts their new addresses into all records. Pictures that
 * fail or take long come later, unless somebody watches the progress. Returns the error if the server
 * is away, because then records with pictures wait.
 */
export async function sendPictures(
  task: Task,
  onProgress?: OnPushProgress,
): Promise<Error | undefined> {
  const limited = onProgress ? task : brief(task);
  const isLate = () => limited.signal.aborted && task.current();
  let failure: Error | undefined;
  /** Returns the error if the server is away. */
  async function sendOne(picture: string, send: typeof sendPicture): Promise<Error | undefined> {
    try {
      if (isResting() || isLate()) return void (await postpone(task, picture));
      const address = await send(limited, picture);
      if (address !== picture) await dbMovePicture(picture, address, task.current);
      else if (phonePicturesIn(picture).length) unwanted.set(picture, '');
    } catch (error) {
      const reason = refusalIn(error as ServerError);
      if (reason) unwanted.set(picture, reason);
      else if (!(await failsAlone(task, error))) return error as Error;
      else {
        if (!isLate()) rest(error);
        await postpone(task, picture);
      }
    }
    return undefined;
  }
  async function sendAll(pictures: string[], send: typeof sendPicture): Promise<void> {
    for (const [place, picture] of pictures.entries()) {
      onProgress?.('pictures', place + 1, pictures.length);
      if (!task.current() || failure) break;
      if (!unwanted.has(picture)) failure = await sendOne(picture, send);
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
