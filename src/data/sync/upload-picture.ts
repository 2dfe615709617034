import { keepImageCopy, resolveAssetUrl, restoreCachedAssetUrl } from '@/app/runtime';
import { explain } from '@/app/server/explain';
import type { ServerError } from '@/app/server/request';
import { phonePicturesIn } from '@/domain/item-image';
import { pictureType } from '@/domain/picture-kind';
import { fileExists, ownPathOf } from '@/platform/files';
import { openFile } from '@/platform/large-files';
import { ask } from './ask';
import type { Task } from './task';

export const nameOf = (address: string) => address.slice(address.lastIndexOf('/') + 1);

/** Returns the path of this phone's copy of a picture, or undefined if there is none. */
export async function copyOf(address: string): Promise<string | undefined> {
  const isOwn = phonePicturesIn(address).length > 0;
  const path = isOwn ? `uploads/${nameOf(address)}` : await ownPathOf(resolveAssetUrl(address));
  return path && (await fileExists(path)) ? path : undefined;
}

/**
 * Uploads a file and returns its address on the server. `before` is its address on another server,
 * which it keeps if possible.
 */
export async function upload(task: Task, path: string, before = ''): Promise<string> {
  const name = nameOf(path);
  const file = await openFile(path);
  const form = new FormData();
  form.append('file', new File([await file.read(0, file.size)], name, { type: pictureType(name) }));
  if (before) form.append('name', nameOf(before));
  return (await ask<{ url: string }>(task, 'POST', '/api/upload', form)).url;
}

/** Returns the address that a picture of this phone has on the server, if it has got one. */
export function addressThere(picture: string): string | undefined {
  const known = restoreCachedAssetUrl(resolveAssetUrl(picture));
  return known && !phonePicturesIn(known).length ? known : undefined;
}

/**
 * Returns the address of a picture on the server, and uploads the picture if the server doesn't
 * have it.
 */
export async function sendPicture(task: Task, address: string): Promise<string> {
  if (!phonePicturesIn(address).length) return address;
  const known = addressThere(address);
  if (known) return known;

  const path = await copyOf(address);
  if (!path) return address;
  const url = await upload(task, path);
  await keepImageCopy(url, resolveAssetUrl(address));
  return url;
}

/**
 * Returns why a picture was refused. It would be refused again. If it is too large, a proxy before
 * the server may have said so, which gives no reason.
 */
export const refusalIn = (error: ServerError) =>
  !error.offline && (error.status === 413 || (error.cause as ServerError | undefined)?.reason)
    ? explain(error)
    : undefined;
