import type { Services } from '@/domain/services';

declare global {
  interface Window {
    __ZV_CONFIG__?: { basePath?: string; services?: Partial<Services> };
    __ZV_VERSION__?: string;
  }
}

/** The path under which the server offers the page. Empty if it is the root. */
export const basePath = (globalThis.window?.__ZV_CONFIG__?.basePath ?? '').replace(/\/$/, '');
