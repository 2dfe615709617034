import { get } from 'svelte/store';
import { findPlace, route } from '@/app/navigation';
import { settings } from '@/app/settings';
import { screens } from '../routes';

/** The code of a screen. That of the one which the address names comes while the app still starts. */
export function fetchScreen(path = get(route).path): void {
  findPlace(screens, path)
    .screen.load()
    .catch(() => {});
}

/** An address that names no screen opens the one chosen in the settings. */
export function chooseFirstPlace(): void {
  const page = settings.startPage.get();
  if (location.hash || page === '/') return;
  history.replaceState(null, '', `#${page}`);
  fetchScreen();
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
