import { isNative } from '@/platform/native';

/** The copies of pictures on this device, by the pictures' addresses. */
export type ImageMap = Record<string, string>;

/** The maps of earlier versions name files that are no longer there. */
const VERSION = 3;

let map: ImageMap = {};

export const getImageMap = (): Readonly<ImageMap> => map;
export function setImageMap(next: ImageMap | null): void {
  map = next ?? {};
}

export async function loadImageMap(): Promise<void> {
  if (!isNative) return;
  try {
    const { getMeta } = await import('@/db/meta');
    if (parseInt((await getMeta('image_cache_version')) ?? '1', 10) !== VERSION)
      return setImageMap(null);
    const stored = await getMeta('image_map');
    if (stored) setImageMap(JSON.parse(stored));
  } catch (error) {
    console.warn('[image-cache] map not loaded:', (error as Error).message);
  }
}

/**
 * Notes that a picture has a copy on this device, which is then shown in its place, also without a
 * connection. If several addresses share a copy, the latest one counts as the address to store.
 */
export async function keepImageCopy(address: string, fileUrl: string): Promise<void> {
  const { [address]: _before, ...others } = map;
  map = { [address]: fileUrl, ...others };
  await store();
}

/** Notes many copies at once. A picture that has got a copy meanwhile keeps it. */
export async function keepImageCopies(copies: ImageMap): Promise<void> {
  map = { ...copies, ...map };
  await store();
}

async function store(): Promise<void> {
  const { setMeta } = await import('@/db/meta');
  await setMeta('image_map', JSON.stringify(map));
  await setMeta('image_cache_version', String(VERSION));
}

/** Returns the address under which the server knows a picture, given its copy on this device, or null. */
export function restoreCachedAssetUrl(fileUrl: string): string | null {
  const keys = fileUrl ? Object.keys(map).filter((key) => map[key] === fileUrl) : [];
  const uploaded = keys.find((key) => key.startsWith('/uploads/'));
  if (uploaded) return uploaded;
  for (const key of keys) {
    const path = /^https?:\/\/[^/?#]*[^?#]*?(\/uploads\/[^?#]*)/i.exec(key)?.[1];
    if (path) return path;
  }
  const key = keys.find((one) => /^https?:\/\//i.test(one)) ?? keys[0];
  if (!key?.includes('/api/proxy?url=')) return key ?? null;
  return new URLSearchParams(key.slice(key.indexOf('?'))).get('url') || key;
}
