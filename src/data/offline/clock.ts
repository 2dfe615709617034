import { EMPTY_PULL } from '@/app/server/empty-pull';
import { SECOND } from '@/domain/lengths-of-time';
import { now } from '@/platform/clock';
import { callOnline } from './server';

/** The server's clock is ahead of this browser's by a number of milliseconds between these two. */
let ahead: { least: number; most: number; set: number } | undefined;

/** Changes when somebody sets this browser's clock, but not with time. */
const clockSet = () => now().getTime() - performance.now();

/** Learns from an answer that contains the server's time. `asked` is when its request was sent. */
export function hearTime(told: string | undefined, asked: number): void {
  const time = Date.parse(told ?? '');
  if (Number.isNaN(time)) return;
  const next = { least: time - now().getTime(), most: time - asked, set: clockSet() };
  const isSame = ahead && next.least <= ahead.most && ahead.least <= next.most;
  ahead = isSame
    ? {
        ...next,
        least: Math.max(next.least, ahead!.least),
        most: Math.min(next.most, ahead!.most),
      }
    : next;
}

/** Whether somebody has set this browser's clock since it was compared with the server's. */
const isSetAnew = () => !ahead || Math.abs(clockSet() - ahead.set) > SECOND;
/**
 * An answer that took seconds tells the difference only to the second. As long as both clocks may be
 * right, they are taken to be: otherwise changes on a slow line would look newer than they are.
 */
function behind(): number | undefined {
  const isRight = ahead && ahead.least <= 0 && ahead.most >= 0;
  return isRight ? 0 : ahead?.most;
}
/** Like `clockBehind`, but without asking the server. */
export const knownBehind = () => (isSetAnew() ? undefined : behind());

/**
 * Returns how far this browser's clock is behind the server's. If it is wrong, this is the most that it
 * can be, so that no change looks older than it is. Without it the server can't tell a slow request
 * from a wrong clock: it would date changes that are sent again too late, and prefer them to newer
 * ones of other devices.
 */
export async function clockBehind(): Promise<number | undefined> {
  if (isSetAnew()) {
    ahead = undefined;
    const asked = now().getTime();
    const { clock_time } = await callOnline<{ clock_time?: string }>('GET', EMPTY_PULL);
    hearTime(clock_time, asked);
  }
  return behind();
}
