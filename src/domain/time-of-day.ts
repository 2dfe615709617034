import { joinTime, splitTime } from './time-text';

const isMoment = (moment: Date) => !Number.isNaN(moment.getTime());

/** A server's database writes "2024-05-01 21:30:00" and means UTC. */
export const storedMoment = (time: string | null | undefined) =>
  !time || time.includes('T') ? time : `${time.replace(' ', 'T').replace(/Z$/, '')}Z`;

/** The local time of day of a stored moment, "08:12"; the empty text when it has none. */
export function timeOfDayText(time: string | null | undefined): string {
  const moment = new Date(time || NaN);
  return isMoment(moment) ? joinTime(moment.getHours(), moment.getMinutes()) : '';
}

/** Moves a stored moment to another time of its own day; one that was missing lies on the day of `now`. */
export function applyTimeOfDay(
  time: string | null | undefined,
  timeOfDay: string,
  now: Date,
): string | undefined {
  const moment = new Date(time || now);
  if (!/^\d{1,2}:\d{2}$/.test(timeOfDay) || !isMoment(moment)) return time ?? undefined;
  const [hour, minute] = splitTime(timeOfDay);
  moment.setHours(hour, minute, 0, 0);
  return moment.toISOString();
}
