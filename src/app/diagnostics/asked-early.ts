/** A request that `index.html` has sent before the page's script was there. */
interface Asked {
  id: string;
  answer: Promise<Response>;
  limit: AbortController;
}

declare global {
  interface Window {
    __ZV_ASKED__?: { session: string; at: number; requests: Record<string, Asked> };
  }
}

/** Returns the early request to an address, once: whoever asks later wants a new answer. */
export function takeAsked(address: string): Asked | undefined {
  const { requests = {} } = window.__ZV_ASKED__ ?? {};
  const asked = requests[address];
  delete requests[address];
  return asked;
}

/** Ends the early requests that nobody has taken. */
export function endAsked(): void {
  for (const { limit } of Object.values(window.__ZV_ASKED__?.requests ?? {})) limit.abort();
  delete window.__ZV_ASKED__;
}
