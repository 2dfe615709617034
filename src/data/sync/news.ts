import { tellNews } from '@/app/news';
import type { DateKey } from '@/domain/records';
import type { Changes } from './take';

const DAYS: (keyof Changes)[] = ['diary', 'diary_tombstones'];

/** What has come since the screens last heard of any: a run that fails has often taken over a part. */
const days = new Set<DateKey>();
let more = false;

export function noteNews(list: keyof Changes | 'chat' | 'health', rows: { date?: DateKey }[]) {
  if (!DAYS.includes(list as keyof Changes)) more ||= rows.length > 0;
  else for (const { date } of rows) if (date) days.add(date);
}

/** Answers whether there was any. Who asked for a sync sees everything anew. */
export function tellScreens(isAsked = false): boolean {
  const news = { days: [...days], more: more || isAsked };
  days.clear();
  more = false;
  tellNews('zv:sync-complete', news);
  return news.more || news.days.length > 0;
}
