import { isNative } from '@/platform/native';
import { pwaUpdateReady } from '.';

/*
 * A service worker keeps a copy of the page in the browser. A newer page is installed beside it,
 * and waits until the person switches to it.
 */

/** In milliseconds. After this time the page reloads even if the new worker hasn't taken over. */
const PATIENCE = 1500;

let started = false;
let registration: ServiceWorkerRegistration | undefined;
let takeOver: (() => Promise<void>) | undefined;
let wanted = false;
let reloading = false;

const warn = (what: string) => (error: unknown) =>
  console.warn(`[pwa-update] ${what}:`, (error as Error)?.message ?? error);
const find = async () =>
  (registration ??= await navigator.serviceWorker?.getRegistration().catch(() => undefined));

function reload(): void {
  if (reloading) return;
  reloading = true;
  location.reload();
}

/** Called once for each page. Browsers have no workers on plain http; everything else works there. */
export async function registerPwaSw(): Promise<void> {
  if (isNative || started || !('serviceWorker' in navigator)) return;
  started = true;
  try {
    const { registerSW } = await import('virtual:pwa-register');
    takeOver = registerSW({
      immediate: true,
      onNeedRefresh: () => pwaUpdateReady.set(true),
      // Another tab has switched to the new version. This one doesn't reload by itself, so nobody
      // loses what they are typing.
      onNeedReload: () => (wanted ? reload() : pwaUpdateReady.set(true)),
      onRegisteredSW: (_, found) => void (registration = found),
      onRegisterError: warn('SW register failed'),
    });
  } catch (error) {
    warn('the registration is unavailable')(error);
  }
}

/** Resolves when a worker that was found has installed itself, or has failed to. */
const installed = (worker: ServiceWorker | null) =>
  new Promise<void>((resolve) => {
    if (worker?.state !== 'installing') return resolve();
    worker.addEventListener('statechange', () => resolve(), { once: true });
  });

/**
 * Makes the browser look for a newer page. Returns whether it could. Without a worker every load is
 * the newest.
 */
export async function checkForPwaUpdate(): Promise<boolean> {
  if (isNative) return false;
  try {
    const found = await find();
    if (!found) return true;
    await found.update();
    await installed(found.installing);
    if (found.waiting) pwaUpdateReady.set(true);
    return true;
  } catch (error) {
    warn('check failed')(error);
    return false;
  }
}

/** Switches to the newer page, with one reload. */
export async function applyPwaUpdate(): Promise<void> {
  if (isNative) return;
  pwaUpdateReady.set(false);
  wanted = true;
  if (!(await find())?.waiting) return reload();
  navigator.serviceWorker.controller?.postMessage({ type: 'END_REQUESTS' });
  void takeOver?.().catch(() => {});
  setTimeout(reload, PATIENCE);
}
