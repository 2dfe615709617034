import { get } from 'svelte/store';
import { findPlace, route } from '@/app/navigation';
import { setupRequired } from '@/app/session';
import { getSetting, settings } from '@/app/settings';
import { isNative } from '@/platform/native';
import { screens } from '../routes';

/** The code of a screen. That of the one which the address names comes while the app still starts. */
export function fetchScreen(path = get(route).path): void {
  findPlace(screens, path)
    .screen.load()
    .catch(() => {});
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

/** Whoever is new here is first asked what the diary has to know. */
export function welcomeNewcomers(): void {
  const isNew = isNative ? getSetting('setupComplete') !== true : get(setupRequired);
  if (isNew) startAt('/wizard');
}

/**
 * The road from the diary to a logged food, and the settings: the network may be gone by the time it is
 * taken. The first screen comes first, its data included.
 */
export const fetchNextScreens = () =>
  setTimeout(
    () => ['/foods', '/foods/edit', '/settings'].forEach((path) => fetchScreen(path)),
    2000,
  );
