export type Half = 'AM' | 'PM';

const two = (n: number) => String(n).padStart(2, '0');

/** "07:13" in hours and minutes. */
export function splitTime(time: string): [hour: number, minute: number] {
  const [hour, minute] = time.split(':').map(Number);
  return [hour || 0, minute || 0];
}
export const joinTime = (hour: number, minute: number) => `${two(hour)}:${two(minute)}`;

/** An hour of the day on a clock of twelve. */
export const toTwelve = (hour: number): [hour: number, half: Half] => [
  hour % 12 || 12,
  hour < 12 ? 'AM' : 'PM',
];
export const fromTwelve = (hour: number, half: Half) => (hour % 12) + (half === 'PM' ? 12 : 0);

/** A time of day in the person's format: "07:13" or "7:13 AM". */
export function timeToText(time: string, format: string): string {
  const [hour, minute] = splitTime(time);
  if (format === '24h') return joinTime(hour, minute);
  const [twelve, half] = toTwelve(hour);
  return `${twelve}:${two(minute)} ${half}`;
}
