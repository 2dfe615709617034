import { joinTime, splitTime } from './time-text';

const isMoment = (moment: Date) => !Number.isNaN(moment.getTime());

/**
 * Returns a stored time in a form that browsers read correctly. A server's database writes
 * "2024-05-01 21:30:00" for a time in UTC.
 */
export const storedMoment = (time: string | null | undefined) =>
  !time || time.includes('T') ? time : `${time.replace(' ', 'T').replace(/Z$/, '')}Z`;

/** Returns the local time of day, such as "08:12", or the empty text if there is none. */
export function timeOfDayText(time: string | null | undefined): string {
  const moment = new Date(time || NaN);
  return isMoment(moment) ? joinTime(moment.getHours(), moment.getMinutes()) : '';
}

/**
 * Moves a stored time to another time on the same day. If it is missing, the day of `now` is used.
 * The minute that it has already keeps its seconds, because the entries of a meal are in this order.
 */
export function applyTimeOfDay(
  time: string | null | undefined,
  timeOfDay: string,
  now: Date,
): string | undefined {
  const moment = new Date(time || now);
  if (!/^\d{1,2}:\d{2}$/.test(timeOfDay) || !isMoment(moment)) return time ?? undefined;
  if (time && joinTime(moment.getHours(), moment.getMinutes()) === timeOfDay) return time;
  const [hour, minute] = splitTime(timeOfDay);
  moment.setHours(hour, minute, 0, 0);
  return moment.toISOString();
}
