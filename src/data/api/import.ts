import { ServerError, type request } from '@/app/server/request';
import { phonePicturesIn } from '@/domain/item-image';
import { MINUTE } from '@/domain/lengths-of-time';
import { fileOf } from '@/platform/data-url';
import { accountCheck } from './account-check';
import type { Importable } from './contract';
import { portable } from './pictures';

/** A small server may need minutes for years of days. */
const LONG = 10 * MINUTE;
/** How many photos are uploaded at the same time. */
const AT_ONCE = 4;
const CATALOGUE = ['foodList', 'meals', 'recipes'] as const;

/** Whether the server has refused the picture itself. Sending it again would be useless. */
const isNoPicture = ({ offline, status }: ServerError) => !offline && status! < 500;

type Upload = (file: File) => Promise<string>;
type Pictured = { imgUrl?: string | null };

const isInFile = (url: string) => url.startsWith('data:');

/**
 * Uploads a picture that a record contains as text, and returns its address. Returns the empty text
 * if it isn't a picture. Rejects if there is no server.
 */
export async function addressOf(picture: string, upload: Upload): Promise<string> {
  let file: File;
  try {
    file = fileOf(picture, 'photo.jpg');
  } catch {
    return '';
  }
  try {
    return await upload(file);
  } catch (error) {
    if (error instanceof ServerError && isNoPicture(error)) return '';
    throw error;
  }
}

/** Uploads the pictures of an import, then sends the import in one request. */
export async function sendImport(
  content: Importable,
  ask: typeof request,
  upload: Upload,
  sendOwn: (address: string) => Promise<string> = async (address) => address,
): Promise<unknown> {
  const check = accountCheck();
  const addresses = new Map<string, string>();
  const records = CATALOGUE.flatMap((name) => (content[name] ?? []) as Pictured[]);
  const urls = records.map(({ imgUrl }) => String(imgUrl || ''));
  const left = [...new Set(urls)].filter((url) => isInFile(url) || phonePicturesIn(url).length);
  async function work() {
    for (let url = left.pop(); url; url = left.pop()) {
      const address = isInFile(url) ? await addressOf(url, upload) : await sendOwn(url);
      // This picture is on another phone, so nobody else can show it.
      addresses.set(url, phonePicturesIn(address).length ? '' : address);
    }
  }
  await Promise.all(Array.from({ length: AT_ONCE }, work));

  const withAddress = (record: Pictured) =>
    portable({ ...record, imgUrl: addresses.get(record.imgUrl ?? '') ?? record.imgUrl });
  const lists = CATALOGUE.filter((name) => content[name]).map((name) => [
    name,
    (content[name] as Pictured[]).map(withAddress),
  ]);
  const body = { ...content, ...Object.fromEntries(lists) };
  check();
  return ask('POST', '/api/data/import', { body, timeout: LONG });
}
