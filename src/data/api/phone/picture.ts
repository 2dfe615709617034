import { strFromU8 } from 'fflate';
import { now } from '@/platform/clock';
import { pageUrl, writeBase64 } from '@/platform/files';

/** Keeps a picked picture on this phone and answers the address that shows it. */
export async function keepPicture(file: File): Promise<string> {
  try {
    const path = `uploads/img_${now().getTime()}_${file.name.replace(/[^A-Za-z0-9.]/g, '_')}`;
    const bytes = new Uint8Array(await file.arrayBuffer());
    await writeBase64(path, btoa(strFromU8(bytes, true)));
    return await pageUrl(path);
  } catch (cause) {
    console.error('[ZvApiNative] uploadImage failed:', cause);
    throw new Error('Image upload failed', { cause });
  }
}
