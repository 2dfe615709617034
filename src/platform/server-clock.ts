import { MINUTE, SECOND } from '@/domain/lengths-of-time';
import { madeAt } from '@/domain/made-at';
import { deviceStorage } from './browser-storage';
import { now } from './clock';
import { isNative } from './native';

/*
 * A change is dated once, when its person makes it, by the server's clock as far as this device knows
 * it. Whatever carries the change never gives it another time.
 */

/** What a device knows about the server's clock. All values are in milliseconds. */
interface Known {
  /** The server's clock is ahead of this device's by a number between these two. */
  ahead?: [least: number, most: number];
  /** The latest time that the server has told. Everything that people have seen is older. */
  told: number;
  /** The last time that was given to a change. */
  given: number;
}

const KEY = 'zv:serverClock';

/** Whether another tab has only noted the time, which wakes this one. */
export const isClockNews = ({ key }: StorageEvent) => key === KEY;

let known: Known = { told: 0, given: 0 };
/** All tabs of a browser share what they know. If the storage is closed or full, a tab knows it alone. */
let isShared = !isNative;

function recall(): Known {
  known = (isShared && deviceStorage.readJson<Known>(KEY)) || known;
  return known;
}
function remember(news: Partial<Known>): void {
  known = { ...recall(), ...news };
  isShared = !isNative && deviceStorage.write(KEY, JSON.stringify(known));
}

/** Changes when somebody sets this device's clock, but not with time. */
const clockSet = () => now().getTime() - performance.now();
let set = clockSet();

/** After a browser's clock was set, nobody knows the difference until the server has answered. */
function noticeNewClock(): void {
  if (isNative || Math.abs(clockSet() - set) < SECOND) return;
  set = clockSet();
  remember({ ahead: undefined });
}

/**
 * The last time that this page was told, and when, by a clock that nobody can set. The server's time is
 * at least as late as this one goes on.
 */
let heard = { time: 0, at: 0 };
const sinceHeard = () => heard.time + performance.now() - heard.at;

/**
 * Learns the server's time, which is later than all that came with it. If it went back by much, the
 * server's clock was set or the server was restored, and the new time counts.
 */
export function hearServerTime(time: number, news: Partial<Known> = {}): void {
  const latest = Math.max(recall().told, sinceHeard());
  const told = time < latest - MINUTE ? time : Math.max(time, latest);
  heard = { time: told, at: performance.now() };
  remember({ ...news, told });
}

/** Learns from an answer to a browser, whose request was sent at `asked`, by this device's clock. */
export function hearAnswer(told: string | null, asked: number): void {
  const time = Date.parse(told ?? '');
  if (Number.isNaN(time)) return;
  noticeNewClock();
  const [least, most] = [time - now().getTime(), time - asked];
  const before = recall().ahead;
  const isSame = before && least <= before[1] && before[0] <= most;
  hearServerTime(time, {
    ahead: isSame ? [Math.max(least, before[0]), Math.min(most, before[1])] : [least, most],
  });
}

/**
 * How far the server's clock is ahead, or undefined while nobody knows. An answer that took seconds
 * tells it only to the second. As long as both clocks may be right, they count as right; else the
 * largest difference counts, so that no change looks older than it is.
 */
function ahead(): number | undefined {
  const [least, most] = recall().ahead ?? [];
  return least! <= 0 && most! >= 0 ? 0 : most;
}

/**
 * Returns the time for a change that its person makes now. It is later than everything that they have
 * seen, and no time is given twice. Once the server's clock is known, it ends in "+00:00". A time that
 * ends in "Z" is the device's own, and the server converts it.
 */
export function serverNowIso(): string {
  noticeNewClock();
  const { told, given } = recall();
  const difference = ahead();
  const device = now().getTime() + (difference ?? 0);
  const latest = Math.max(told, sinceHeard());
  const time = Math.floor(Math.max(latest, device));
  // A better answer may correct the difference by seconds. By more than that, somebody has set a clock.
  const next = time <= given && given - time < MINUTE ? given + 1 : time;
  remember({ given: next });
  const text = new Date(next).toISOString();
  return difference === undefined && device >= latest ? text : text.replace('Z', '+00:00');
}

/** Returns the time for a new record. The record is recognised by it wherever it goes. */
export const madeNow = () => madeAt(serverNowIso(), Math.random());

/** Tells how far the server's clock is ahead of a phone's. Phones measure it in their own way. */
export const useDifference = (ms: number) => remember({ ahead: [ms, ms] });
