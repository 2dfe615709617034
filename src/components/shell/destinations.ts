import { derived } from 'svelte/store';
import { anyWellnessSourceEnabled, settings } from '@/app/settings';
import { pwaUpdateReady, updateAvailable } from '@/app/updates';
import { t } from '@/i18n';

export interface Destination {
  path: string;
  icon: string;
  label: string;
}

const all = [
  { path: '/', icon: 'book', key: 'nav.diary' },
  { path: '/foods', icon: 'restaurant', key: 'nav.foods' },
  { path: '/wellness', icon: 'pulse', key: 'nav.wellness' },
  { path: '/statistics', icon: 'bar_chart', key: 'nav.statistics' },
  { path: '/goals', icon: 'flag', key: 'nav.goals' },
  { path: '/settings', icon: 'settings', key: 'nav.settings' },
] as const;

const hasWellness = derived(
  [settings.wellnessEnabled, anyWellnessSourceEnabled],
  ([enabled, connected]) => enabled && connected,
);

/** The entries of the navigation bar and the sidebar. */
export const destinations = derived([t, hasWellness], ([$t, wellness]): Destination[] =>
  all
    .filter(({ path }) => wellness || path !== '/wellness')
    .map(({ path, icon, key }) => ({ path, icon, label: $t(key) })),
);

/** Whether a newer version is available. The settings have a dot then. */
export const updateWaits = derived(
  [updateAvailable, pwaUpdateReady],
  ([release, page]) => release.available || page,
);

/**
 * Whether an address belongs to a destination or to a screen below it. The diary has no screens
 * below it.
 */
export function leadsTo(destination: string, address: string): boolean {
  const path = address.toLowerCase();
  return path === destination || (destination !== '/' && path.startsWith(`${destination}/`));
}
