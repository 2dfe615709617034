import { derived, type Readable } from 'svelte/store';
import { getServerUrl } from '@/app/runtime';
import { settings } from '@/app/settings';
import { usualSettings } from '@/app/settings/usual';
import { writeSettings } from '@/data/api/account';
import { deviceStorage } from '@/platform/browser-storage';

/** What the server has to know to fetch readings as the person wishes. */
const KEYS = (Object.keys(settings) as (keyof typeof settings)[]).filter((key) =>
  /^(fitbit|garmin|withings|wellness)Sync|^(workoutsEnabled|mirrorWellnessWeight)$/.test(key),
);
const choicesIn = (values: readonly unknown[]) =>
  Object.fromEntries(KEYS.map((key, place) => [key, values[place]]));

/** Stores what this device has told a server without accounts. */
const TOLD = '_watchChoices';
/** In milliseconds. People often change several things at once. */
const PAUSE = 500;

const textOf = (watches: object) => JSON.stringify([getServerUrl(), watches]);

async function tell(watches: object): Promise<void> {
  const text = textOf(watches);
  // A device on which nothing was ever chosen must not undo what was chosen on another one.
  const told = deviceStorage.read(TOLD) ?? textOf(choicesIn(KEYS.map((key) => usualSettings[key])));
  if (text === told) return;
  const here = new Intl.DateTimeFormat().resolvedOptions().timeZone;
  await writeSettings({ timezone: settings.timezone.get() || here, watches });
  deviceStorage.write(TOLD, text);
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
