import { showError } from '@/app/notices';
import { getMeta, setMeta } from '@/db';
import { fromJson } from '@/domain/wire';
import { translate } from '@/i18n';

/**
 * Pictures that are never sent, each with the server's reason. The reason is empty if the phone has
 * no copy. Records with such a picture are sent as they are.
 */
export const unwanted = new Map<string, string>();

/** The key under which the phone stores which missing pictures its person has heard of. */
const TOLD = 'refused_pictures';

/** Returns those pictures of which nobody has been told yet, and counts them as told. */
export async function untold(pictures: string[]): Promise<string[]> {
  const told = fromJson<string[]>(await getMeta(TOLD), []);
  const news = pictures.filter((picture) => !told.includes(picture));
  if (news.length) await setMeta(TOLD, JSON.stringify([...told, ...news]));
  return news;
}
export const refused = () => [...unwanted.keys()].filter((picture) => unwanted.get(picture));

/** Tells the person which pictures stay on this phone, because the server refuses them. */
export async function tellRefusals(): Promise<void> {
  const news = await untold(refused());
  const reason = unwanted.get(news[0] ?? '');
  if (reason) showError(translate('sync.photos_refused', { count: news.length, reason }));
}
