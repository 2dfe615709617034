import { get } from 'svelte/store';
import { findScreen, route } from '@/app/navigation';
import { setupRequired } from '@/app/session';
import { getSetting, settings } from '@/app/settings';
import { allStyles } from '@/components/ui/all-styles';
import { storedProgress } from '@/components/account/wizard/progress';
import { isNative } from '@/platform/native';
import { screens } from '../routes';

/** Fetches the code and styles of a screen. For the screen in the address this happens while the app still starts. */
export function fetchScreen(path = get(route).path): void {
  const { screen } = findScreen(screens, path);
  screen.load().catch(() => {});
  if (screen.path !== '/') void allStyles();
}

function startAt(path: string): void {
  history.replaceState(null, '', `#${path}`);
  fetchScreen();
}

/** An address that names no screen opens the one chosen in the settings. */
export function chooseFirstPlace(): void {
  const page = settings.startPage.get();
  if (!location.hash && page !== '/') startAt(page);
}

/** New people start with the wizard. If they close the app before its end, the wizard continues at the next start. */
export function welcomeNewcomers(): void {
  const isNew = isNative ? getSetting('setupComplete') !== true : get(setupRequired);
  if (isNew || storedProgress()) startAt('/wizard');
}

/**
 * Fetches the code of the screens that most people need next, since the network may be gone by then. It
 * waits until the first screen has its data.
 */
export const fetchNextScreens = () =>
  setTimeout(
    () => ['/foods', '/foods/edit', '/settings'].forEach((path) => fetchScreen(path)),
    2000,
  );
