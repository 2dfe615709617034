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
 * While something lies on top of the screen, the back button closes it first. Returns a function that takes
 * it off the stack.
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
 * Does the same for as long as an element is there: `{@attach closeOnBack(() => close())}`. The
 * arrow keeps the element's place on the stack when `close` itself is replaced.
 */
export const closeOnBack =
  (close: () => void): Attachment =>
  () =>
    registerBackHandler(close);

/** Closes what lies on top. Returns false if nothing does. */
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
 * Handles the phone's back button: it closes what lies on top, else
 * goes back, else leaves at the second press.
 */
export function pressBack(canGoBack: boolean): void {
  if (handleBackButton()) return;
  if (canGoBack) return history.back();
  const pressed = now().getTime();
  if (pressed - lastPressAtRoot < LEAVE_WITHIN) return void exitApp();
  lastPressAtRoot = pressed;
  showSuccess(translate('shell.exit_hint'));
}
