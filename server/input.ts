import type { Context } from 'hono';
import { HTTPException } from 'hono/http-exception';
import { addDays, isDateKey } from '@/domain/dates';
import type { DateKey } from '@/domain/records';
import { SaidError, type TextKey } from '@/domain/text-key';
import type { TextValues as TextValues } from '@/i18n/format';
import { say } from './texts';

/** Reads one value of a request. Returns it in the right type, or refuses it with a sentence. */
export type Reader<Value> = (value: unknown, name: string) => Value;
type Shape = Record<string, Reader<unknown>>;
type Values<Of extends Shape> = { [Key in keyof Of]: ReturnType<Of[Key]> };

type ErrorStatus = 400 | 401 | 403 | 404 | 409 | 413 | 429 | 502 | 503 | 504;

/**
 * A refused request. The answer has the key and the values of the sentence, so that the page can
 * say it in the person's language.
 */
export class Refusal extends HTTPException {
  constructor(
    status: ErrorStatus,
    readonly code: TextKey,
    readonly values?: TextValues,
  ) {
    super(status, { message: say('en', code, values) });
  }
}

export function refuse(code: TextKey, status: ErrorStatus = 400, values?: TextValues): never {
  throw new Refusal(status, code, values);
}

/** Refuses in the words of somebody else, such as a mail server or a provider. */
export function refuseWith(message: string, status: ErrorStatus = 400): never {
  throw new HTTPException(status, { message });
}

/** Refuses a request with the sentence of an error that a rule has thrown. */
export function refuseFor(error: unknown, status?: ErrorStatus): never {
  if (error instanceof SaidError) refuse(error.said.key, status, error.said.values);
  refuseWith((error as Error).message, status);
}

/**
 * Returns the answer to a refused request. Other programs read `error`; the page looks `code` up in
 * the person's language.
 */
export const answerOf = (error: HTTPException) => ({
  error: error.message,
  ...(error instanceof Refusal && { code: error.code, values: error.values }),
});

export const anything: Reader<unknown> = (value, name) =>
  value === undefined ? refuse('server.field_missing', 400, { name }) : value;

export const text: Reader<string> = (value, name) =>
  typeof value === 'string' || typeof value === 'number'
    ? String(value)
    : refuse('server.must_be_text', 400, { name });

export const textUpTo =
  (most: number): Reader<string> =>
  (value, name) =>
    text(value, name).length > most
      ? refuse('server.too_long', 400, { name, most })
      : text(value, name);

/** The longest name that a person can have. Everybody's list of users contains these names. */
export const LONGEST_NAME = 200;
export const shortText = textUpTo(LONGEST_NAME);

/** Forms pass on what was typed, so a number may come as a text. */
export const number: Reader<number> = (value, name) => {
  const typed = typeof value === 'string' && value.trim() ? Number(value.replace(',', '.')) : value;
  return typeof typed === 'number' && Number.isFinite(typed)
    ? typed
    : refuse('server.must_be_number', 400, { name });
};

export const whole: Reader<number> = (value, name) => Math.max(0, Math.round(number(value, name)));

export const flag: Reader<0 | 1> = (value, name) =>
  anything(value, name) && value !== '0' ? 1 : 0;

export const date: Reader<DateKey> = (value, name) =>
  isDateKey(value) ? value : refuse('server.must_be_date', 400, { name });

const LAST_MOMENT = Date.parse('9999-12-31T23:59:59.999Z');

/** Returns milliseconds, or NaN for what is no time. Years after 9999 can't be sorted as texts. */
export function timeOf(value: unknown): number {
  const at = Date.parse(String(value));
  return Math.abs(at) > LAST_MOMENT ? refuse('server.time_too_late') : at;
}

/** Reads a moment and returns it as ISO text in UTC. */
export const moment: Reader<string> = (value, name) => {
  const at = typeof value === 'string' ? timeOf(value) : NaN;
  return Number.isNaN(at)
    ? refuse('server.must_be_time', 400, { name })
    : new Date(at).toISOString();
};

export const record: Reader<Record<string, unknown>> = (value, name) =>
  typeof value === 'object' && value !== null && !Array.isArray(value)
    ? (value as Record<string, unknown>)
    : refuse('server.must_be_object', 400, { name });

export const list =
  <Value>(of: Reader<Value>): Reader<Value[]> =>
  (value, name) =>
    Array.isArray(value)
      ? value.map((each) => of(each, name))
      : refuse('server.must_be_list', 400, { name });

export const oneOf =
  <Value extends string>(...values: Value[]): Reader<Value> =>
  (value, name) =>
    values.find((each) => each === value) ??
    refuse('server.must_be_one_of', 400, { name, values: values.join(' / ') });

/** Reads an optional value. A missing one and the empty text become null. */
export const maybe =
  <Value>(reader: Reader<Value>): Reader<Value | null> =>
  (value, name) =>
    value === null || value === undefined || value === '' ? null : reader(value, name);

/** Reads the fields of a shape that were sent. All others are dropped. */
export function readSent<Of extends Shape>(body: Record<string, unknown>, shape: Of) {
  const known = Object.entries(shape).filter(([key]) => body[key] !== undefined);
  return Object.fromEntries(known.map(([key, read]) => [key, read(body[key], key)])) as Partial<
    Values<Of>
  >;
}

/** Reads every field of a shape, also those that weren't sent. */
export const readAll = <Of extends Shape>(body: Record<string, unknown>, shape: Of) =>
  Object.fromEntries(
    Object.entries(shape).map(([key, read]) => [key, read(body[key], key)]),
  ) as Values<Of>;

/** JSON may have this many levels. People never save more, and SQLite reads at most a thousand. */
const DEEPEST = 100;
/** Ten years of readings are half as many. Others would wait too long until more of them are stored. */
const LONGEST_LIST = 200_000;

function checkShape(value: unknown, left = DEEPEST): void {
  if (typeof value !== 'object' || value === null) return;
  if (!left) refuse('server.json_too_deep');
  if (Array.isArray(value) && value.length > LONGEST_LIST) refuse('server.too_much', 413);
  const parts = value as Record<string, unknown>;
  // `Object.values` isn't used, because with years of readings it would take longer than parsing
  // their JSON.
  for (const name in parts) checkShape(parts[name], left - 1);
}

/**
 * JSON may have this many commas and opening brackets. The largest export has fewer, but a list of empty
 * objects has ten times as many: reading it would take a minute and all memory.
 */
const MOST_PARTS = 6_000_000;
const [COMMA, LIST, RECORD] = [...',[{'].map((sign) => sign.charCodeAt(0));

function hasTooManyParts(text: string): boolean {
  let count = 0;
  for (let place = 0; place < text.length; place += 1) {
    const sign = text.charCodeAt(place);
    if (sign === COMMA || sign === LIST || sign === RECORD) count += 1;
  }
  return count > MOST_PARTS;
}

export function parseJson(text: string): unknown {
  if (hasTooManyParts(text)) refuse('server.too_much', 413);
  let value: unknown;
  try {
    value = JSON.parse(text);
  } catch {
    refuse('server.not_json');
  }
  checkShape(value);
  return value;
}

/**
 * Returns the JSON of a request. Its type is checked, because a form on another site can't send it.
 */
export async function bodyOf(c: Context): Promise<Record<string, unknown>> {
  const raw = await c.req.text();
  if (!raw) return {};
  if (!c.req.header('content-type')?.includes('application/json')) refuse('server.send_json');
  return record(parseJson(raw), 'body');
}

export const dateParam = (c: Context) => date(c.req.param('date'), 'date');

/** Returns the days that a request asks for: one `date`, or `from` and `to`, both included. */
export function daysAsked(c: Context, today: DateKey): [from: DateKey, to: DateKey] {
  const asked = readAll(c.req.query(), { date: maybe(date), from: maybe(date), to: maybe(date) });
  if (asked.date) return [asked.date, asked.date];
  return [asked.from ?? addDays(today, -30), asked.to ?? today];
}

export function idParam(c: Context): number {
  const id = Number(c.req.param('id'));
  return Number.isSafeInteger(id) && id > 0 ? id : refuse('server.nothing_here', 404);
}
