export type HalfOfDay = 'AM' | 'PM';

const two = (n: number) => String(n).padStart(2, '0');

/** Splits "07:13" into hours and minutes. */
export function splitTime(time: string): [hour: number, minute: number] {
  const [hour, minute] = time.split(':').map(Number);
  return [hour || 0, minute || 0];
}
export const joinTime = (hour: number, minute: number) => `${two(hour)}:${two(minute)}`;

/** Converts an hour to a 12-hour clock. */
export const toTwelve = (hour: number): [hour: number, half: HalfOfDay] => [
  hour % 12 || 12,
  hour < 12 ? 'AM' : 'PM',
];
export const fromTwelve = (hour: number, half: HalfOfDay) => (hour % 12) + (half === 'PM' ? 12 : 0);

const TIME = /^([01]?\d|2[0-3]):([0-5]\d)(?::\d\d)?(?: ([AP]M))?$/;
/**
 * Returns a stored time of day as "07:00", even if it is stored as "7:00" or "7:00 AM", or undefined
 * if it is none.
 */
export function readTime(stored: unknown): string | undefined {
  const [, hour, minute, half] = TIME.exec(String(stored)) ?? [];
  if (!hour) return undefined;
  return joinTime(
    half ? fromTwelve(Number(hour), half as HalfOfDay) : Number(hour),
    Number(minute),
  );
}

/** Returns the usual time format of a language, for people who haven't chosen one. */
export function timeFormatOf(language: string): '12h' | '24h' {
  try {
    const clock = new Intl.DateTimeFormat(language || 'en-US', { hour: 'numeric' });
    return clock.resolvedOptions().hour12 ? '12h' : '24h';
  } catch {
    // A browser's language may be set to anything.
    return '12h';
  }
}

/**
 * Returns a time of day in the person's format: "07:13" or "7:13 AM". A format such as "a. m./p. m."
 * has the words for the halves of the day.
 */
export function timeToText(time: string, format: string): string {
  const [hour, minute] = splitTime(time);
  if (format === '24h') return joinTime(hour, minute);
  const [twelve, half] = toTwelve(hour);
  const words = format.includes('/') ? format.split('/') : ['AM', 'PM'];
  return `${twelve}:${two(minute)} ${words[half === 'AM' ? 0 : 1]}`;
}
