import { getServerUrl, keepImageCopies, keptImageCopies, type ImageMap } from '@/app/runtime';
import { storedUser } from '@/app/session';
import { dbShownPictures } from '@/db';
import { parseUrl } from '@/domain/parse-url';
import { HEAD_LENGTH, pictureKind } from '@/domain/picture-kind';
import { fileExists, makeFolder, pageUrl, readPart } from '@/platform/files';
import { downloadWhole } from '@/platform/transfer';

/* Copies of pictures on this phone, for times without a server. */

const FOLDER = 'image_cache';
const AT_ONCE = 4;

/** Returns the file name for a picture's copy. Two pictures rarely get the same name. */
export function cacheName(url: string): string {
  let hash = 0;
  for (let at = 0; at < url.length; at++) hash = (Math.imul(hash, 31) + url.charCodeAt(at)) | 0;
  const kind = /\.(jpe?g|png|webp|gif|bmp|avif)(?=\?|$)/i.exec(url)?.[1]?.toLowerCase();
  return `${(hash >>> 0).toString(36)}.${kind ?? 'jpg'}`;
}

/** Whether a picture is neither one of the app's own nor a file on this phone. */
const isElsewhere = (address: string) =>
  /^(https?:|\/uploads\/|\/api\/)/.test(address) && !address.startsWith(`${location.origin}/`);

/**
 * Returns the whole address of a picture. Records contain a path on the person's server, or a whole
 * address.
 */
const fullAddress = (address: string, server: string) =>
  address.startsWith('http') ? address : server + address;

/** Returns the whole addresses of all pictures that have no copy. */
async function missingPictures(server: string): Promise<string[]> {
  const copies = keptImageCopies();
  const shown = [storedUser()?.avatar_url ?? '', ...(await dbShownPictures())];
  const wanted = shown.filter((address) => isElsewhere(address) && !copies[address]);
  const missing = new Set(wanted.map((address) => fullAddress(address, server)));
  return [...missing].filter((url) => !copies[url] && parseUrl(url));
}

/**
 * Some networks answer with a web page, which the phone would then show in place of the picture for
 * ever.
 */
async function checkPicture(path: string): Promise<void> {
  if (!pictureKind(atob(await readPart(path, 0, HEAD_LENGTH))))
    throw new Error('It is no picture.');
}

/**
 * Loads copies of all pictures in the phone's records that have none yet. Those that can't be
 * loaded are tried again the next time.
 */
export async function cacheAllImages(
  tell: (done: number, total: number) => void = () => {},
  isWanted = () => true,
  server = getServerUrl(),
): Promise<{ total: number; downloaded: number; failed: number }> {
  const count = { total: 0, downloaded: 0, failed: 0 };
  if (!server) return count;
  const missing = await missingPictures(server);
  count.total = missing.length;
  tell(0, count.total);
  if (!missing.length) return count;

  await makeFolder(FOLDER).catch((error: Error) => {
    if (!/exist/i.test(error.message)) throw error;
  });
  const folder = await pageUrl(FOLDER);
  const taken = new Set(Object.values(keptImageCopies()));
  const copies: ImageMap = {};
  async function keep(url: string): Promise<void> {
    let name = cacheName(url);
    while (taken.has(`${folder}/${name}`)) name = `1${name}`;
    taken.add(`${folder}/${name}`);
    const path = `${FOLDER}/${name}`;
    if (!(await fileExists(path))) await downloadWhole(url, path, { check: checkPicture });
    copies[url] = `${folder}/${name}`;
    if (url.startsWith(`${server}/`)) copies[url.slice(server!.length)] = copies[url];
  }

  const left = missing.values();
  async function work(): Promise<void> {
    for (const url of left) {
      if (!isWanted()) return;
      try {
        await keep(url);
        count.downloaded++;
      } catch (error) {
        console.warn('[image-cache] Failed to download:', url, (error as Error).message);
        count.failed++;
      }
      tell(count.downloaded + count.failed, count.total);
    }
  }
  await Promise.all(Array.from({ length: AT_ONCE }, work));
  await keepImageCopies(copies);
  return count;
}
