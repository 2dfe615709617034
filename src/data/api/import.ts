import { ServerError, type request } from '@/app/server/request';
import { phonePicturesIn } from '@/domain/item-image';
import { fileOf } from '@/platform/data-url';
import { accountCheck } from './account-check';
import type { Importable } from './contract';
import { portable } from './pictures';

/** Years of days take a small machine a while. */
const LONG = 10 * 60_000;
/** So many photos go up at the same time. */
const AT_ONCE = 4;
const CATALOGUE = ['foodList', 'meals', 'recipes'] as const;

/** Whether the server has refused the picture itself, so that it would refuse it again. */
const isNoPicture = ({ offline, status }: ServerError) => !offline && status! < 500;

type Upload = (file: File) => Promise<string>;
type Pictured = { imgUrl?: string | null };

const isInFile = (url: string) => url.startsWith('data:');

/**
 * The address of a picture that stands in the file itself. One that is no picture leaves none; without
 * a server there is no address at all.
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

/** Sends an import in one request, once its pictures are there. */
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
      // A phone that isn't this one has it, or had it.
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
