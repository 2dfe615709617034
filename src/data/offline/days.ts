import { DayChanged } from '@/domain/day';
import type { DateKey, DiaryWritePayload } from '@/domain/records';
import { changedStats, noteOrNull, type WireDay } from '@/domain/wire';
import { now } from '@/platform/clock';
import { keepList, keepRow, rowIn, rowsIn } from './copies';
import { openOfflineDb } from './database';
import type { OutboxEntry, Row } from './entries';
import { read, write, type Call } from './exchange';
import { mergeQueuedDays } from './merge';
import { settle } from './outbox';
import type { Routes } from './routes';

/** Days as this page last had them, and whether they came from the copies. */
const seen = new Map<DateKey, { day: WireDay; isCopy: boolean }>();

export const forgetSeen = () => seen.clear();

/** A day that nobody knows anything of can still be written. */
const shown = (day: WireDay | undefined, waiting: OutboxEntry[], date: DateKey) =>
  mergeQueuedDays(
    [day ?? { date }],
    waiting.filter((entry) => entry.type === 'diary' && entry.date === date),
  )[0]!;

async function readDay(call: Call): Promise<WireDay> {
  const { date } = call;
  let isCopy = false;
  const day = await read<WireDay>(call, {
    kind: 'diary',
    keep: (turn, day) => keepRow(turn, 'diary', { ...day, date } as Row),
    async recall(turn) {
      isCopy = true;
      return (await rowIn(turn, 'diary', date)) as WireDay | undefined;
    },
    show: (day, waiting) => shown(day, waiting, date),
  });
  seen.set(date, { day, isCopy });
  return day;
}

/** Only what the person changed goes on: an old weight or note must not win over a new one. */
async function saveDay({ date, body, send }: Call): Promise<WireDay> {
  const { notes, made_from, ...payload } = body as unknown as DiaryWritePayload;
  const last = seen.get(date);
  const { day: before, isCopy = false } = last ?? {};
  // Somebody else has read a newer one since: compared with that, what is old here would look changed.
  if (made_from !== undefined && made_from !== (before?.updated_at ?? null)) throw new DayChanged();
  const at = now().getTime();
  const isNoted = noteOrNull(notes) !== noteOrNull(before?.notes);
  const body_stats = changedStats(before?.body_stats, payload.body_stats);
  const day = { ...payload, body_stats, ...(isNoted && { notes }) };
  const saved = await write<WireDay>({
    kind: 'diary',
    entry: {
      ...{ type: 'diary', date, day, at },
      note_at: isNoted ? at : null,
      server_id: before?.id,
    },
    send: () => send(day),
    keep: (turn, saved) => keepRow(turn, 'diary', saved as Row),
    async preview(turn, waiting) {
      return shown((await rowIn(turn, 'diary', date)) as WireDay | undefined, waiting, date);
    },
    mayGo: !isCopy,
  });
  // The next change may be made from this one, without another look at the server.
  if (last && seen.get(date) === last) seen.set(date, { day: saved, isCopy });
  return saved;
}

/** The marks go by themselves, and only to a server that is there; the copy is told. */
async function mark({ date, body, send }: Call) {
  const marks = await send<Partial<WireDay>>(body);
  const { completed_at, completed_meals } = marks;
  const news = completed_meals ? { completed_meals } : { completed_at };
  await settle(await openOfflineDb(), [], ['diary'], async (turn) => {
    const day = await rowIn(turn, 'diary', date);
    if (day) await keepRow(turn, 'diary', { ...day, ...news });
  });
  return marks;
}

export const days: Routes = {
  'GET /api/diary/:date': readDay,
  'PUT /api/diary/:date': saveDay,
  'GET /api/diary': (call) =>
    read<WireDay[]>(call, {
      kind: 'diary',
      keep: (turn, all) => keepList(turn, 'diary', all as Row[]),
      recall: (turn) => rowsIn(turn, 'diary') as Promise<WireDay[] | undefined>,
      show(all, waiting) {
        const merged = mergeQueuedDays(all ?? [], waiting);
        const newestFirst = merged.sort((one, other) => (one.date < other.date ? 1 : -1));
        return all || merged.length ? newestFirst : undefined;
      },
    }),
  'PUT /api/diary/:date/completion': mark,
  'PUT /api/diary/:date/meal-completion': mark,
};
