import { migrateKilojouleGoal } from '@/domain/goals';
import { accountGeneration } from '../session';
import { guessSettings } from './guesses';
import { getSetting, setSetting } from './storage';
import { firstSettings, settings } from './stores';
import { settingTable } from './table';

const BUILT_IN = /^[1-4]$/;

/**
 * Updates settings that earlier versions have stored. Call it once this user's settings have
 * arrived from the server, if there is one, so that no default overwrites them.
 */
export function updateOldSettings(): void {
  const { goals, showUnitMetadata, waterContainers } = settings;

  if (getSetting('unitMetadataMigrationV1') !== true) {
    const known = getSetting('showUnitMetadata') !== null;
    if (!known && getSetting('setupComplete') === true) showUnitMetadata.set(true);
    setSetting('unitMetadataMigrationV1', true);
  }

  if (goals.get().kilojoules) goals.update(migrateKilojouleGoal);
  fillTimezone();

  const isOld = ({ id, name }: { id: string; name: string }) =>
    BUILT_IN.test(id) && (name === 'Small Glass' || name === '1 Gallon');
  if (waterContainers.get().some(isOld)) waterContainers.set(settingTable.waterContainers.fallback);
}

/** A browser is slow at its first question about time zones, so the first screen doesn't wait for it. */
function fillTimezone(): void {
  const account = accountGeneration();
  setTimeout(() => {
    if (accountGeneration() === account) followTimezone();
  }, 5000);
}

/**
 * The time zone follows a person who travels. Only a device that has changed its zone reports it,
 * because one that stayed at home would set it back.
 */
export function followTimezone(): void {
  const { timezone, deviceTimezone } = settings;
  const here = Intl.DateTimeFormat().resolvedOptions().timeZone;
  if (!here) return;
  const before = deviceTimezone.get();
  const hasMoved = !!before && before !== here;
  // New people keep the language and units in which the app has greeted them, also on their next
  // device.
  if (!timezone.get()) guessSettings(firstSettings());
  if (!timezone.get() || hasMoved) timezone.set(here);
  if (before !== here) deviceTimezone.set(here);
}
