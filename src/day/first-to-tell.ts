import { claimCelebration } from '@/data/api/settings';
import { addDays, localDateStr } from '@/domain/dates';
import type { DateKey } from '@/domain/records';
import { deviceStorage } from '@/platform/browser-storage';
import { now } from '@/platform/clock';

const KEY = '_celebratedToday';

/** The messages that this device has shown today, and those of yesterday. */
interface ShownMessages {
  _date: DateKey;
  keys: string[];
  before: string[];
}

function toldBy(today: DateKey): ShownMessages {
  const known = deviceStorage.readJson<Partial<ShownMessages>>(KEY) ?? {};
  const listOf = (list: unknown): string[] => (Array.isArray(list) ? list : []);
  const keys = listOf(known.keys);
  if (known._date === today) return { _date: today, keys, before: listOf(known.before) };
  const isYesterday = known._date === addDays(today, -1);
  return { _date: today, keys: [], before: isYesterday ? keys : [] };
}

/**
 * Whether this message wasn't shown on any device yet. `date` is the day that it is about, if that
 * isn't today. It is noted before the server is asked, so that a second call meanwhile doesn't show
 * it, too.
 */
export async function isFirstToTell(
  key: string,
  { claim = key, date }: { claim?: string; date?: DateKey } = {},
): Promise<boolean> {
  const today = localDateStr(now());
  const told = toldBy(today);
  const list = date && date < today ? 'before' : 'keys';
  if (told[list].includes(key)) return false;
  // If the storage is full, the message may be shown again.
  deviceStorage.write(KEY, JSON.stringify({ ...told, [list]: [...told[list], key] }));
  return claimCelebration(claim, date ?? today);
}
