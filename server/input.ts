import type { Context } from 'hono';
import { HTTPException } from 'hono/http-exception';
import { addDays, isDateKey, localDateStr } from '@/domain/dates';
import type { DateKey } from '@/domain/records';

/** Answers what came in as the type it should have, or refuses it with a sentence. */
export type Reader<Value> = (value: unknown, name: string) => Value;
type Shape = Record<string, Reader<unknown>>;
type Values<Of extends Shape> = { [Key in keyof Of]: ReturnType<Of[Key]> };

export function refuse(
  message: string,
  status: 400 | 401 | 403 | 404 | 409 | 413 | 429 | 502 = 400,
): never {
  throw new HTTPException(status, { message });
}

export const anything: Reader<unknown> = (value, name) =>
  value === undefined ? refuse(`"${name}" is missing.`) : value;

export const text: Reader<string> = (value, name) =>
  typeof value === 'string' || typeof value === 'number'
    ? String(value)
    : refuse(`"${name}" must be a text.`);

/** Forms pass on what was typed, so a number may come as a text. */
export const number: Reader<number> = (value, name) => {
  const typed = typeof value === 'string' && value.trim() ? Number(value.replace(',', '.')) : value;
  return typeof typed === 'number' && Number.isFinite(typed)
    ? typed
    : refuse(`"${name}" must be a number.`);
};

export const whole: Reader<number> = (value, name) => Math.max(0, Math.round(number(value, name)));

export const flag: Reader<0 | 1> = (value, name) =>
  anything(value, name) && value !== '0' ? 1 : 0;

export const date: Reader<DateKey> = (value, name) =>
  isDateKey(value) ? value : refuse(`"${name}" must be a date such as 2026-03-05.`);

const LAST_MOMENT = Date.parse('9999-12-31T23:59:59.999Z');

/** Milliseconds, or NaN for what is no time. Later years can't be reckoned with, nor sorted as texts. */
export function timeOf(value: unknown): number {
  const at = Date.parse(String(value));
  return Math.abs(at) > LAST_MOMENT ? refuse('A time must be within the years to 9999.') : at;
}

/** A moment that is content, as ISO text in UTC. */
export const moment: Reader<string> = (value, name) => {
  const at = typeof value === 'string' ? timeOf(value) : NaN;
  return Number.isNaN(at) ? refuse(`"${name}" must be a time.`) : new Date(at).toISOString();
};

export const record: Reader<Record<string, unknown>> = (value, name) =>
  typeof value === 'object' && value !== null && !Array.isArray(value)
    ? (value as Record<string, unknown>)
    : refuse(`"${name}" must be an object.`);

export const list =
  <Value>(of: Reader<Value>): Reader<Value[]> =>
  (value, name) =>
    Array.isArray(value)
      ? value.map((each) => of(each, name))
      : refuse(`"${name}" must be a list.`);

export const oneOf =
  <Value extends string>(...values: Value[]): Reader<Value> =>
  (value, name) =>
    values.find((each) => each === value) ?? refuse(`"${name}" must be ${values.join(' or ')}.`);

/** Nothing, or the empty text, is null. */
export const maybe =
  <Value>(reader: Reader<Value>): Reader<Value | null> =>
  (value, name) =>
    value === null || value === undefined || value === '' ? null : reader(value, name);

/** The fields of a shape that were sent; all others are dropped. */
export function sent<Of extends Shape>(body: Record<string, unknown>, shape: Of) {
  const known = Object.entries(shape).filter(([key]) => body[key] !== undefined);
  return Object.fromEntries(known.map(([key, read]) => [key, read(body[key], key)])) as Partial<
    Values<Of>
  >;
}

/** Every field of a shape. */
export const all = <Of extends Shape>(body: Record<string, unknown>, shape: Of) =>
  Object.fromEntries(
    Object.entries(shape).map(([key, read]) => [key, read(body[key], key)]),
  ) as Values<Of>;

/** Deeper than anything that people save; SQLite reads no more than a thousand. */
const DEEPEST = 100;

function isTooDeep(value: unknown, left = DEEPEST): boolean {
  if (typeof value !== 'object' || value === null) return false;
  if (!left) return true;
  const parts = value as Record<string, unknown>;
  // Years of readings come at once, and a list of their values would take longer than their JSON.
  for (const name in parts) if (isTooDeep(parts[name], left - 1)) return true;
  return false;
}

export function parseJson(text: string): unknown {
  let value: unknown;
  try {
    value = JSON.parse(text);
  } catch {
    refuse('This is not JSON.');
  }
  return isTooDeep(value) ? refuse('This JSON is nested too deep.') : value;
}

/** The JSON of a request. A form of another site can't send this type. */
export async function bodyOf(c: Context): Promise<Record<string, unknown>> {
  const raw = await c.req.text();
  if (!raw) return {};
  if (!c.req.header('content-type')?.includes('application/json')) refuse('Send JSON.');
  return record(parseJson(raw), 'body');
}

export const dateParam = (c: Context) => date(c.req.param('date'), 'date');

/** The days that a read asks for: one \`date\`, or \`from\` and \`to\`, both included. */
export function daysAsked(c: Context): [from: DateKey, to: DateKey] {
  const asked = all(c.req.query(), { date: maybe(date), from: maybe(date), to: maybe(date) });
  const today = localDateStr(new Date());
  if (asked.date) return [asked.date, asked.date];
  return [asked.from ?? addDays(today, -30), asked.to ?? today];
}

export function idParam(c: Context): number {
  const id = Number(c.req.param('id'));
  return Number.isSafeInteger(id) && id > 0 ? id : refuse('There is nothing here.', 404);
}
