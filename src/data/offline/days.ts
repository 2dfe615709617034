import { get } from 'svelte/store';
import { ServerError } from '@/app/server/request';
import { listMark } from '@/domain/list-mark';
import type { DateKey, DiaryDay, DiaryWritePayload } from '@/domain/records';
import { dayFromWire, type WireDay } from '@/domain/wire';
import { translate } from '@/i18n';
import { dayIn, keepList, keepRow, listIn, rowIn, rowsIn } from './copies';
import { ALL_STORES, openOfflineDb, type Transaction } from './database';
import { dayEntry, joinDay, requestOf } from './day-entries';
import type { OutboxEntry, Row } from './entries';
import { readOrRecall, storeAndSend, type Call } from './exchange';
import { mergeQueuedDays } from './merge';
import { entriesIn, isDraft, settle } from './outbox';
import type { Routes } from './routes';
import { callOnline } from './server';
import { offlineState } from './state';

/** Thrown if the server is away and the day was never read in this browser. */
export class DayUnread extends ServerError {
  constructor(
    /** The changes that were made to the day here. More can be made, because the server merges them. */
    readonly written: DiaryDay,
    cause: unknown,
  ) {
    super(translate('errors.needs_connection'), { cause });
  }
}

/**
 * Returns the day with the changes that wait, but without drafts: the caller makes those from this
 * day.
 */
const shown = (day: WireDay | undefined, waiting: OutboxEntry[], date: DateKey) =>
  mergeQueuedDays(
    [day ?? { date, _unread: true }],
    waiting.filter((entry) => entry.type === 'diary' && entry.date === date && !isDraft(entry)),
  )[0]!;

async function readDay(call: Call): Promise<WireDay> {
  const { date } = call;
  let away: unknown;
  async function send<Answer>() {
    away = undefined;
    return call.send<Answer>().catch((error) => {
      away = error;
      throw error;
    });
  }
  const day = await readOrRecall<WireDay>(
    { ...call, send },
    {
      kind: 'diary',
      keep: (transaction, day) => keepRow(transaction, 'diary', { ...day, date } as Row),
      recall: (transaction) => dayIn(transaction, date),
      show: (day, waiting) => shown(day, waiting, date),
    },
  );
  if (day._unread) throw new DayUnread(dayFromWire(day), away);
  return day;
}

/**
 * Returns the day as this browser knows it, to show it while the server doesn't answer. Returns
 * null if it isn't known.
 */
export async function copiedDay(date: DateKey): Promise<DiaryDay | null> {
  const db = await openOfflineDb();
  const day = await db.read(ALL_STORES, async (transaction) =>
    shown(await dayIn(transaction, date), await entriesIn(transaction), date),
  );
  return !day || day._unread ? null : dayFromWire(day);
}

async function saveDay({ date, body, send, made }: Call): Promise<WireDay> {
  const change = body as unknown as DiaryWritePayload;
  const entry = dayEntry(date, change, made);
  let stored = entry;
  return storeAndSend<WireDay>({
    kind: 'diary',
    entry,
    join: async (transaction, waiting) =>
      (stored = await joinDay(transaction, entry, waiting, change.draft)),
    send: () => send(requestOf(stored)),
    keep: (transaction, saved) => keepRow(transaction, 'diary', saved as Row),
    preview: async (transaction, waiting) => shown(await dayIn(transaction, date), waiting, date),
    // If the server was away a moment ago, nobody waits for another try.
    mayGo: get(offlineState).online,
  });
}

/** Marks a day or a meal as complete. This needs the server, and the copies are updated afterwards. */
async function mark({ date, body, send }: Call) {
  const marks = await send<Partial<WireDay>>(body);
  const { completed_at, completed_meals } = marks;
  const news = completed_meals ? { completed_meals } : { completed_at };
  await settle(await openOfflineDb(), [], ['diary'], async (transaction) => {
    const day = await rowIn(transaction, 'diary', date);
    if (day) await keepRow(transaction, 'diary', { ...day, ...news });
  });
  return marks;
}

const changedAt = (days: WireDay[]) => days.map(({ updated_at }) => Date.parse(updated_at!));
/** Lists that are the same as the stored one, so that thousands of days aren't written again. */
const unchangedLists = new WeakSet<WireDay[]>();

/**
 * Returns all days. The server is asked only for those that have changed since the list was stored
 * here.
 */
async function allDays({ path, isWhole, send }: Call): Promise<WireDay[]> {
  const db = await openOfflineDb();
  const read = (transaction: Transaction) =>
    listIn(transaction, 'diary') as Promise<WireDay[] | undefined>;
  const known = (!isWhole && (await db.read(['meta'], read))) || [];
  const since = changedAt(known).reduce((latest, time) => Math.max(latest, time), 0);
  if (!since) return send();
  const asked = `${path}?since=${new Date(since).toISOString()}`;
  const answer = await callOnline<WireDay[] | { changed: WireDay[]; mark: string }>('GET', asked);
  // A server that doesn't know `since` returns all days.
  if (Array.isArray(answer)) return answer;
  const days = new Map([...known, ...answer.changed].map((day) => [day.date, day]));
  const all = [...days.values()].filter((day) => !day.deleted_at);
  // A server that was restored from a backup has lost days without listing them as deleted.
  if (listMark(changedAt(all)) !== answer.mark) return send();
  if (!answer.changed.length) unchangedLists.add(all);
  return all;
}

export const dayRoutes: Routes = {
  'GET /api/diary/:date': readDay,
  'PUT /api/diary/:date': saveDay,
  'GET /api/diary': (call) =>
    readOrRecall<WireDay[]>(
      { ...call, send: () => allDays(call) as Promise<never> },
      {
        kind: 'diary',
        keep: (transaction, all) =>
          unchangedLists.has(all)
            ? transaction.objectStore('diary').clear()
            : keepList(transaction, 'diary', all as Row[]),
        recall: (transaction) => rowsIn(transaction, 'diary') as Promise<WireDay[] | undefined>,
        // Without a list from the server there is no whole diary, even if changes wait.
        show: (all, waiting) =>
          all &&
          mergeQueuedDays(all, waiting).sort((one, other) => (one.date < other.date ? 1 : -1)),
      },
    ),
  'PUT /api/diary/:date/completion': mark,
  'PUT /api/diary/:date/meal-completion': mark,
};
