import { pause } from '@/platform/pause';
import type { Phone } from '../../dev/phone/phone';

/** What can go wrong between a device and a server that works. */
export interface LineTrouble {
  /** The next requests get these statuses from something that isn't the server. */
  pages: number[];
  /** In milliseconds. The next pushes take this long to arrive. */
  pushes: number[];
}
export const NO_TROUBLE: LineTrouble = { pages: [], pushes: [] };

const page = (status: number) =>
  new Response('<html>Restarting…</html>', { status, headers: { 'Content-Type': 'text/html' } });

/** Puts a bad line between this device and its server. Without a network nothing gets through. */
export function layLine(phone: Phone): LineTrouble {
  const trouble = structuredClone(NO_TROUBLE);
  const { fetch } = globalThis;
  globalThis.fetch = async (path, options) => {
    if (!phone.surroundings.online) throw new TypeError('Failed to fetch');
    const status = trouble.pages.shift();
    if (status) return page(status);
    const delay = String(path).endsWith('/api/sync/push') && trouble.pushes.shift();
    if (delay) await pause(delay);
    return fetch(path, options);
  };
  return trouble;
}
