import type { Services } from '@/domain/services';

declare global {
  interface Window {
    __ZV_CONFIG__?: { basePath?: string; services?: Partial<Services> };
    __ZV_VERSION__?: string;
  }
}

/** The path under which a server offers the page; empty at its root. */
export const basePath = (globalThis.window?.__ZV_CONFIG__?.basePath ?? '').replace(/\/$/, '');
