import { derived, type Readable } from 'svelte/store';
import { getServerUrl } from '@/app/runtime';
import { settings } from '@/app/settings';
import { usualSettings } from '@/app/settings/usual';
import { readSettings, writeSettings } from '@/data/api/account';
import { deviceStorage } from '@/platform/browser-storage';

type Choices = Record<string, unknown>;

const OTHER_KEYS = ['workoutsEnabled', 'notifWorkoutSummary', 'mirrorWellnessWeight'];
/** What the server has to know to fetch readings as the person wishes. */
const KEYS = (Object.keys(settings) as (keyof typeof settings)[]).filter(
  (key) => /^(fitbit|garmin|withings|wellness)Sync/.test(key) || OTHER_KEYS.includes(key),
);
const choicesIn = (values: readonly unknown[]): Choices =>
  Object.fromEntries(KEYS.map((key, place) => [key, values[place]]));

/** Stores what this device has told a server without accounts. */
const TOLD = '_watchChoices';
/** In milliseconds. People often change several things at once. */
const PAUSE = 500;

async function tell(watches: Choices): Promise<void> {
  const address = getServerUrl() ?? '';
  const [toldTo, last] = deviceStorage.readJson<[string | null, Choices]>(TOLD) ?? [];
  const isKnown = last && (toldTo ?? '') === address;
  const told = isKnown ? last : choicesIn(KEYS.map((key) => usualSettings[key]));
  const changed = KEYS.filter((key) => watches[key] !== told[key]);
  if (!changed.length) return;
  // The server keeps what was chosen on other devices.
  const { watches: known } = await readSettings<{ watches?: Choices | null }>();
  const news = Object.fromEntries(changed.map((key) => [key, watches[key]]));
  const here = new Intl.DateTimeFormat().resolvedOptions().timeZone;
  await writeSettings({
    timezone: settings.timezone.get() || here,
    watches: { ...known, ...news },
  });
  deviceStorage.write(TOLD, JSON.stringify([address, watches]));
}

/**
 * Without accounts, settings stay on their device. But the server fetches readings by itself, so it is told
 * of the choices for watches and scales, as one setting.
 */
export function followChoices(): void {
  let timer: ReturnType<typeof setTimeout>;
  derived(
    KEYS.map((key): Readable<unknown> => settings[key]),
    choicesIn,
  ).subscribe((watches) => {
    clearTimeout(timer);
    timer = setTimeout(
      () =>
        void tell(watches).catch((error: Error) =>
          console.warn('[wellness] the server was not told:', error.message),
        ),
      PAUSE,
    );
  });
}
