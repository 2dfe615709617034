import { get } from 'svelte/store';
import { findPlace, route } from '@/app/navigation';
import { settings } from '@/app/settings';
import { screens } from '../routes';

/** The code of the screen that the address names: it comes while the app still starts. */
export function fetchScreen(): void {
  findPlace(screens, get(route).path)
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
