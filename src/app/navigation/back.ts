import type { Attachment } from 'svelte/attachments';
import { showSuccess } from '@/app/notices';
import { translate } from '@/i18n';
import { now } from '@/platform/clock';
import { exitApp } from '@/platform/lifecycle';
import { isNative } from '@/platform/native';

const handlers: { close: () => void }[] = [];

/** Chrome sends the back gesture to the newest of these watchers instead of leaving the page. */
interface CloseWatcher {
  onclose: () => void;
  destroy(): void;
}
declare global {
  interface Window {
    CloseWatcher?: new () => CloseWatcher;
  }
}
let gesture: CloseWatcher | undefined;

function onEscape(event: KeyboardEvent) {
  if (event.key === 'Escape' && !event.defaultPrevented && handleBackButton())
    event.preventDefault();
}

/** A browser's back gesture and Escape do what the back button of a phone does. */
function watch() {
  if (typeof window === 'undefined') return;
  if (!handlers.length) {
    removeEventListener('keydown', onEscape);
    gesture?.destroy();
    gesture = undefined;
    return;
  }
  addEventListener('keydown', onEscape);
  // On a phone the app itself is told about the back button.
  if (gesture || isNative || !window.CloseWatcher) return;
  gesture = new window.CloseWatcher();
  gesture.onclose = () => {
    gesture = undefined;
    handleBackButton();
    watch();
  };
}

/**
 * While something covers the screen, the back button closes it first. Returns a function that
 * unregisters it.
 */
export function registerBackHandler(close: () => void): () => void {
  const entry = { close };
  handlers.push(entry);
  watch();
  return () => {
    const place = handlers.indexOf(entry);
    if (place >= 0) handlers.splice(place, 1);
    watch();
  };
}

/**
 * Closes something on the back button for as long as an element exists: `{@attach closeOnBack(() =>
 * close())}`. The arrow function keeps the element's place on the stack if `close` itself is
 * replaced.
 */
export const closeOnBack =
  (close: () => void): Attachment =>
  () =>
    registerBackHandler(close);

/** Closes what covers the screen. Returns false if nothing does. */
export function handleBackButton(): boolean {
  const top = handlers.at(-1);
  if (!top) return false;
  try {
    top.close();
  } catch (error) {
    console.warn('[app] back handler failed:', (error as Error).message);
  }
  return true;
}

const LEAVE_WITHIN = 2000;
let lastPressAtRoot = 0;

/**
 * Handles the phone's back button. It closes what covers the screen, or else goes back. On the
 * first screen the second press leaves the app.
 */
export function pressBack(canGoBack: boolean): void {
  if (handleBackButton()) return;
  if (canGoBack) return history.back();
  const pressed = now().getTime();
  if (pressed - lastPressAtRoot < LEAVE_WITHIN) return void exitApp();
  lastPressAtRoot = pressed;
  showSuccess(translate('shell.exit_hint'));
}
