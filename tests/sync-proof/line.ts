import type { Phone } from '../../dev/phone/phone';

/** What a device meets on its way to a server that is well. */
export interface Trouble {
  /** Something else answers as many requests, each with its status. */
  pages: number[];
  /** Milliseconds until a push arrives, for one push each. */
  pushes: number[];
}
export const NONE: Trouble = { pages: [], pushes: [] };

const page = (status: number) =>
  new Response('<html>Restarting…</html>', { status, headers: { 'Content-Type': 'text/html' } });

/** The line of the device that this process is. Without a network nothing gets out. */
export function layLine(phone: Phone): Trouble {
  const trouble = structuredClone(NONE);
  const { fetch } = globalThis;
  globalThis.fetch = async (path, options) => {
    if (!phone.surroundings.online) throw new TypeError('Failed to fetch');
    const status = trouble.pages.shift();
    if (status) return page(status);
    const delay = String(path).endsWith('/api/sync/push') && trouble.pushes.shift();
    if (delay) await new Promise((resolve) => setTimeout(resolve, delay));
    return fetch(path, options);
  };
  return trouble;
}
