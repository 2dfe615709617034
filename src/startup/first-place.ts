import { get } from 'svelte/store';
import { findPlace, route } from '@/app/navigation';
import { settings } from '@/app/settings';
import { screens } from '../routes';

/** An address that names no screen opens the one chosen in the settings. It loads while the app still starts. */
export function chooseFirstPlace(): void {
  const page = settings.startPage.get();
  if (!location.hash && page !== '/') history.replaceState(null, '', `#${page}`);
  findPlace(screens, get(route).path)
    .screen.load()
    .catch(() => {});
}
