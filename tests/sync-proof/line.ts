import { pause } from '@/platform/pause';
import type { Phone } from '../../dev/phone/phone';

/** What can go wrong between a device and a server that works. */
export interface LineTrouble {
  /** The next requests get these statuses from something that isn't the server. */
  pages: number[];
  /** In milliseconds. The next pushes take this long to arrive. */
  pushes: number[];
  /** In milliseconds, by timers that run ten times faster. Each answer takes one of these, in turn. */
  answers: number[];
}
export const NO_TROUBLE: LineTrouble = { pages: [], pushes: [], answers: [] };

/** How much faster timers run while answers are slow. */
export const HASTE = 10;

const page = (status: number) =>
  new Response('<html>Restarting…</html>', { status, headers: { 'Content-Type': 'text/html' } });

/** Puts a bad line between this device and its server. Without a network nothing gets through. */
export function layLine(phone: Phone): LineTrouble {
  const trouble = structuredClone(NO_TROUBLE);
  const { fetch, setTimeout } = globalThis;
  globalThis.setTimeout = ((work: () => void, time = 0, ...values: []) =>
    setTimeout(work, trouble.answers.length ? time / HASTE : time, ...values)) as typeof setTimeout;
  let requests = 0;
  globalThis.fetch = async (path, options) => {
    if (!phone.surroundings.online) throw new TypeError('Failed to fetch');
    const status = trouble.pages.shift();
    if (status) return page(status);
    const delay = String(path).endsWith('/api/sync/push') && trouble.pushes.shift();
    if (delay) await pause(delay);
    const { answers } = trouble;
    const slowness = answers[requests++ % answers.length] ?? 0;
    // Half of the time passes before the server hears of anything.
    await pause(slowness / 2);
    const answer = await fetch(path, options);
    await pause(slowness / 2);
    return answer;
  };
  return trouble;
}
