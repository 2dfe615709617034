import { now, nowIso } from '@/platform/clock';

let offset: number | null = null;
/** What the server's clock has shown, and when by the page's own: that one nobody can set. */
let heard = { time: 0, at: 0 };

/**
 * Times that never repeat, even while the clock stands still: a push tells by them whether a row
 * changed after it was read. A clock that was set back by more than a second is believed.
 */
function stamps(): (ms: number) => string {
  let last = 0;
  return (ms) => {
    last = ms <= last && last - ms < 1000 ? last + 1 : ms;
    return new Date(last).toISOString();
  };
}
const deviceStamp = stamps();
const serverStamp = stamps();

export const deviceNowIso = () => deviceStamp(now().getTime());

const MINUTE = 60_000;
const sinceHeard = () => heard.time + performance.now() - heard.at;

/** The server told its time: all that it sends along is older. One that was set back is believed. */
export function hearServerTime(told: number): void {
  const before = sinceHeard();
  const isSetBack = told < before - MINUTE;
  heard = { time: isSetBack ? told : Math.max(told, before), at: performance.now() };
}

/**
 * The server's time as far as it is known; it ends in "+00:00" then. Somebody may have set this
 * device's clock right since its offset was measured. So a change made here is never dated before what
 * the server has told, or it would lose to what it replaces; nor in the future, or it would come back
 * with every push.
 */
export const serverNowIso = () =>
  offset === null
    ? deviceNowIso()
    : serverStamp(Math.max(sinceHeard(), now().getTime() + Math.min(offset, 0))).replace(
        'Z',
        '+00:00',
      );

/** A time that was read off this device's clock, as the server's. */
export const asServerTime = (time: string) =>
  offset === null || !time.endsWith('Z')
    ? time
    : new Date(Date.parse(time) + offset).toISOString().replace('Z', '+00:00');

/** As the database itself writes times: UTC, to the second. */
export const sqliteNow = () => nowIso().slice(0, 19).replace('T', ' ');

/** How far the server's clock is ahead of this device's, in milliseconds; null while not known. */
export const dbClockOffset = () => offset;

/** Answers whether it was a usable number. */
export function useClockOffset(measured: number): boolean {
  if (!Number.isFinite(measured)) return false;
  offset = Math.round(measured);
  return true;
}
