import { keepImageCopy } from '@/app/runtime';
import {
  dbGetPendingChanges,
  dbLatePictures,
  dbMovePicture,
  dbPostponePictures,
  dbUnsentUploads,
  getMeta,
  type PendingIds,
  type PendingRows,
} from '@/db';
import { phonePicturesIn } from '@/domain/item-image';
import { DAY } from '@/domain/lengths-of-time';
import { HEAD_LENGTH } from '@/domain/picture-kind';
import { isUpload } from '@/domain/upload-name';
import { translate } from '@/i18n';
import { now } from '@/platform/clock';
import { pageUrl, readPart } from '@/platform/files';
import { nameForPicture } from '@/platform/new-picture';
import { ask } from './ask';
import { heardQuery } from './heard';
import { failsAlone } from './late-pictures';
import { unwanted } from './refused-pictures';
import { PULLED_UP_TO } from './take';
import type { Task } from './task';
import { addressThere, copyOf, nameOf } from './upload-picture';

/*
 * A record is sent with the address that its picture will have on the server. The picture itself follows;
 * see `late-pictures.ts`.
 */

/** Gives a picture the address that it will have on the server, in all records that show it. */
async function nameForServer(picture: string, { current }: Task): Promise<void> {
  const known = addressThere(picture);
  if (known && known !== picture) return dbMovePicture(picture, known, current);
  const path = await copyOf(picture);
  if (!path) return void unwanted.set(picture, '');
  const name = nameForPicture(atob(await readPart(path, 0, HEAD_LENGTH)));
  if (!name) return void unwanted.set(picture, translate('server.no_picture'));
  const address = `/uploads/${name}`;
  // This comes first, because with such an address a picture looks as if the server had it.
  await dbPostponePictures({ [address]: path }, current);
  await keepImageCopy(address, await pageUrl(path));
  await dbMovePicture(picture, address, current);
}

/** Returns rows as they are sent: all their pictures have an address on the server. */
export async function rowsToSend(ids: Partial<PendingIds>, task: Task): Promise<PendingRows> {
  const rows = await dbGetPendingChanges(ids);
  const fresh = phonePicturesIn([rows.foods, rows.meals, rows.diary]).filter(
    (picture) => !unwanted.has(picture),
  );
  if (!fresh.length || !task.current()) return rows;
  // Days contain the whole address of a file, which ends like that in foods. So the longest come first,
  // and each is replaced as a whole.
  fresh.sort((one, other) => other.length - one.length);
  for (const picture of fresh) await nameForServer(picture, task);
  return rowsToSend(ids, task);
}

/** After a month a server deletes pictures that only a phone which is away still uses. */
const LONG = 14 * DAY;
async function wasAway(): Promise<boolean> {
  const heard = new URLSearchParams(await heardQuery()).get('heard');
  return now().getTime() - Date.parse(heard ?? '') > LONG;
}

/**
 * Finds pictures that the server lacks, because it is a new one or has lost them, and sends the copies of
 * this phone later. The server is asked only if it has never sent anything to this phone, or if the phone was
 * away for long.
 */
export async function bringLacking(task: Task): Promise<void> {
  if ((await getMeta(PULLED_UP_TO)) && !(await wasAway())) return;
  const late = await dbLatePictures();
  const shown = (await dbUnsentUploads()).filter((address) => !(address in late));
  if (!shown.length) return;
  const names = shown.map(nameOf);
  const { missing } = await ask<{ missing: string[] }>(task, 'POST', '/api/upload/missing', {
    names,
  }).catch(async (error) => {
    if (!(await failsAlone(task, error))) throw error;
    // A server that can't answer this gets all of them.
    return { missing: names };
  });
  const isMissing = new Set(missing);
  const copies: Record<string, string> = {};
  for (const address of shown) {
    if (!isMissing.has(nameOf(address))) continue;
    const path = await copyOf(address);
    if (!path) unwanted.set(address, '');
    else if (isUpload(nameOf(address))) copies[address] = path;
    else await nameForServer(address, task);
  }
  await dbPostponePictures(copies, task.current);
}
