import { logVerbose } from '@/app/diagnostics';
import { needsNativeSetup } from '@/app/runtime';
import { storedUserId, whenLocalCopyIsCurrent } from '@/app/session';
import { checkOnline } from '@/data/sync';
import { dbGetPendingSettings, dbMarkSettingsSynced, dbUpsertSettings } from '@/db';
import { valuesOf, withoutSecretValues, type SettingsCarrier } from './send-settings';

/** On a phone the database remembers which settings the server doesn't have yet. */
export const phoneCarrier: SettingsCarrier = {
  async writeDown(keys) {
    const user = storedUserId();
    if (needsNativeSetup() || !(await whenLocalCopyIsCurrent()) || storedUserId() !== user) return;
    await dbUpsertSettings(withoutSecretValues(valuesOf(keys)));
  },

  async send(keys, request) {
    const user = storedUserId();
    if (!(await checkOnline()))
      return logVerbose(`[settings] deferring ${keys} push — server is currently unreachable`);
    // A setting that changes while these are sent stays pending.
    const rows = (await dbGetPendingSettings()).filter(({ key }) => keys.includes(key));
    // If a sync has sent them already, sending them again would overwrite a newer change of another device.
    if (!rows.length || storedUserId() !== user) return;
    await request();
    await dbMarkSettingsSynced(rows);
  },
};
