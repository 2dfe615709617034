import { derived, writable } from 'svelte/store';
import { settings } from './stores';

/** Which settings the server's own configuration fixes, as the server reports it. */
export interface EnvLocks {
  smtp: boolean;
  ai: boolean;
  ai_enabled: boolean;
  off_local: boolean;
  off_local_only: boolean;
  oidc_provider_ids: string[];
  oidc_password_login_locked?: boolean;
  dravick_connected: boolean;
}

export const envLocks = writable<EnvLocks>({
  smtp: false,
  ai: false,
  ai_enabled: false,
  off_local: false,
  off_local_only: false,
  oidc_provider_ids: [],
  dravick_connected: false,
});

const { aiEnabled, bannerStyle } = settings;
const { fitbitEnabled, garminEnabled, googleHealthEnabled, healthConnectEnabled, withingsEnabled } =
  settings;

export const pageBanners = derived(bannerStyle, (style) => style !== 'off');

/** Whether any of the sources is on that deliver the same kind of readings as Fitbit. */
export const fitbitFamilyEnabled = derived(
  [fitbitEnabled, googleHealthEnabled, healthConnectEnabled],
  (sources) => sources.some(Boolean),
);
export const anyWellnessSourceEnabled = derived(
  [fitbitFamilyEnabled, garminEnabled, withingsEnabled],
  (sources) => sources.some(Boolean),
);
/** Whether a watch measures how much energy a day burned. A scale doesn't. */
export const burnIsMeasured = derived([fitbitFamilyEnabled, garminEnabled], (sources) =>
  sources.some(Boolean),
);

/** Whether the assistant is on: by the person, or by the server for everybody. */
export const aiEffectivelyEnabled = derived(
  [aiEnabled, envLocks],
  ([on, locks]) => on || (locks.ai && locks.ai_enabled),
);
