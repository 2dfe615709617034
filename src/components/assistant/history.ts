import type { ChatRow } from '@/data/api/assistant';
import { localDateStr } from '@/domain/dates';
import { timeToText } from '@/domain/time-text';
import { now } from '@/platform/clock';

/** A message as it is shown. */
export interface ChatMessage {
  role: ChatRow['role'];
  content: string;
  /** Of one that was said here: its moment. The server's rows say theirs. */
  at?: Date;
  /** In place of a moment, with messages that an earlier version kept. */
  time?: string;
  /** A data URL. No server keeps it. */
  image?: string;
  /** The server has it. */
  isKept?: boolean;
}

/** What is kept of a picture that came without words. */
export const PICTURE = '(image attached)';

/** Begins what the app itself says, as only it does: what was stored on the model's word. */
const STORED = '✓ ';

export const storedLine = (line: string): ChatMessage => ({
  role: 'assistant',
  content: STORED + line,
  at: now(),
});
export const storedIn = ({ role, content }: ChatMessage) =>
  role === 'assistant' && content.startsWith(STORED) ? content.slice(STORED.length) : null;
/** A model that has read such lines must not write any. */
export const modelsWords = (reply: string) => reply.replace(/^[\s✓]+/u, '').trimEnd();

const momentOf = (created_at: string) =>
  new Date(`${created_at.replace(' ', 'T').replace(/Z$/, '')}Z`);

/**
 * The server's rows are the conversation; behind them stands what hasn't reached it yet. What was shown
 * before keeps its picture and its time here. A row has no number, and clocks differ: a message is known
 * by what it says, as often as it was said.
 */
export function mergeHistory(
  rows: readonly ChatRow[],
  shown: readonly ChatMessage[],
): ChatMessage[] {
  const said = new Map<string, ChatMessage[]>();
  const keyOf = ({ role, content }: Pick<ChatRow, 'role' | 'content'>) => `${role} ${content}`;
  for (const message of shown) {
    const same = said.get(keyOf(message));
    if (same) same.push(message);
    else said.set(keyOf(message), [message]);
  }
  const kept = rows.map(({ role, content, created_at }): ChatMessage => {
    const before = said.get(keyOf({ role, content }))?.shift();
    return { at: momentOf(created_at), ...before, role, content, isKept: true };
  });
  const unsent = new Set([...said.values()].flat().filter(({ isKept }) => !isKept));
  return [...kept, ...shown.filter((message) => unsent.has(message))];
}

/** What an earlier version kept on this device; nothing where that can't be read. */
export function readOldHistory(text: string | null): ChatMessage[] {
  try {
    const list: Partial<ChatMessage>[] = JSON.parse(text ?? '[]');
    return list.flatMap(({ role, content, time, image }) =>
      (role === 'user' || role === 'assistant') && typeof content === 'string' && content.trim()
        ? [{ role, content, time, image }]
        : [],
    );
  } catch {
    return [];
  }
}

/** "7:13 AM", on another day with the date before it. */
export function timeLabel(
  { at, time = '' }: ChatMessage,
  formats: { date: string; time: string },
  today: string,
): string {
  if (!at || isNaN(at.getTime())) return time;
  const clock = timeToText(`${at.getHours()}:${at.getMinutes()}`, formats.time);
  const day = localDateStr(at);
  if (day === today) return clock;
  const [, month, date] = day.split('-');
  const short = { US: `${month}/${date}`, EU: `${date}/${month}` }[formats.date];
  return `${short ?? day} · ${clock}`;
}
