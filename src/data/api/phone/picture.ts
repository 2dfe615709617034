import { keepImageCopy, setImageMap } from '@/app/runtime';
import { translate } from '@/i18n';
import { toBase64 } from '@/platform/base64';
import { now } from '@/platform/clock';
import { deleteFile, listFolder, pageUrl, writeBase64 } from '@/platform/files';

let last = 0;

/**
 * Stores a picture on this phone and returns the address that shows it. The next sync sends it to
 * the server, so nobody waits for a network.
 */
export async function keepPicture(file: File): Promise<string> {
  try {
    // Two pictures with the same name may be added in the same moment.
    last = Math.max(now().getTime(), last + 1);
    const path = `uploads/img_${last}_${file.name.replace(/[^A-Za-z0-9.]/g, '_')}`;
    const bytes = new Uint8Array(await file.arrayBuffer());
    await writeBase64(path, toBase64(bytes));
    const url = await pageUrl(path);
    await keepImageCopy(`/${path}`, url);
    return url;
  } catch (cause) {
    console.error('[ZvApiNative] uploadImage failed:', cause);
    throw new Error(translate('errors.image_upload_failed'), { cause });
  }
}

/** Deletes all pictures on this phone, including its copies of the server's. */
export async function forgetPictures(): Promise<void> {
  setImageMap(null);
  const { setMeta } = await import('@/db/meta');
  await setMeta('image_map', '');
  for (const folder of ['uploads', 'image_cache'])
    for (const { name } of await listFolder(folder).catch(() => []))
      await deleteFile(`${folder}/${name}`);
}
