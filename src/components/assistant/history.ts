import type { ChatRow } from '@/data/api/assistant';
import { localDateStr } from '@/domain/dates';
import { timeToText } from '@/domain/time-text';
import { now } from '@/platform/clock';

/** A message as it is shown. */
export interface ChatMessage {
  role: ChatRow['role'];
  content: string;
  /** When it was sent. */
  at?: Date;
  /** Messages that an earlier version stored have this instead of `at`. */
  time?: string;
  /** The picture as a data URL. Servers don't store it. */
  image?: string;
  /** Whether the server has stored it. */
  isKept?: boolean;
}

/** The content of a message that was only a picture. Pictures themselves aren't stored. */
export const PICTURE = '(image attached)';

/** Marks the messages that the app itself writes when it has logged something for the model. */
const STORED = '✓ ';

export const storedLine = (line: string): ChatMessage => ({
  role: 'assistant',
  content: STORED + line,
  at: now(),
});
export const storedIn = ({ role, content }: ChatMessage) =>
  role === 'assistant' && content.startsWith(STORED) ? content.slice(STORED.length) : null;
/** Removes that mark from a model's reply, because a model that has read such messages may imitate them. */
export const modelsWords = (reply: string) => reply.replace(/^[\s✓]+/u, '').trimEnd();

const momentOf = (created_at: string) =>
  new Date(`${created_at.replace(' ', 'T').replace(/Z$/, '')}Z`);

/**
 * Returns the server's messages, followed by those that haven't reached it yet. Messages that were
 * shown before keep their picture and their time. The server's messages have no ids, and clocks
 * differ, so messages are matched by their content. The same content counts as often as it was
 * sent.
 */
export function mergeHistory(
  rows: readonly ChatRow[],
  shown: readonly ChatMessage[],
): ChatMessage[] {
  const unmatched = new Map<string, ChatMessage[]>();
  const keyOf = ({ role, content }: Pick<ChatRow, 'role' | 'content'>) => `${role} ${content}`;
  for (const message of shown) {
    const same = unmatched.get(keyOf(message));
    if (same) same.push(message);
    else unmatched.set(keyOf(message), [message]);
  }
  const confirmed = rows.map(({ role, content, created_at }): ChatMessage => {
    const before = unmatched.get(keyOf({ role, content }))?.shift();
    return { at: momentOf(created_at), ...before, role, content, isKept: true };
  });
  const unsent = new Set([...unmatched.values()].flat().filter(({ isKept }) => !isKept));
  return [...confirmed, ...shown.filter((message) => unsent.has(message))];
}

/** Returns the messages that an earlier version stored on this device, or none if they are damaged. */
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

/** Returns a time such as "7:13 AM". On another day the date comes before it. */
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
  const short: Record<string, string> = {
    US: `${month}/${date}`,
    EU: `${date}/${month}`,
    dots: `${date}.${month}.`,
  };
  return `${short[formats.date] ?? day} · ${clock}`;
}
