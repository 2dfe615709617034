import { tellNews } from '@/app/news';
import type { DateKey } from '@/domain/records';
import type { Changes } from './take';

const DAYS: (keyof Changes)[] = ['diary', 'diary_tombstones'];

/**
 * What has arrived since screens were last told, because a sync that fails has often stored a part
 * before.
 */
const days = new Set<DateKey>();
let more = false;
const PICTURED = ['foods', 'meals', 'diary'];
/**
 * Whether something came that may have pictures. After a start some may still be missing, because the
 * app was closed before they had all come.
 */
let mayHavePictures = true;

export function noteNews(list: keyof Changes | 'chat' | 'health', rows: { date?: DateKey }[]) {
  if (PICTURED.includes(list)) mayHavePictures ||= rows.length > 0;
  if (!DAYS.includes(list as keyof Changes)) more ||= rows.length > 0;
  else for (const { date } of rows) if (date) days.add(date);
}

/**
 * Tells the screens what has arrived, and returns whether pictures may be missing. After a sync that the
 * person asked for, all screens are updated.
 */
export function tellScreens(isAsked = false): boolean {
  const news = { days: [...days], more: more || isAsked };
  days.clear();
  more = false;
  tellNews('zv:sync-complete', news);
  const result = mayHavePictures || isAsked;
  mayHavePictures = false;
  return result;
}
