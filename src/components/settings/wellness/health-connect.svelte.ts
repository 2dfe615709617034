import { showError, showSuccess } from '@/app/notices';
import { settings } from '@/app/settings';
import { fetchPastHealth, syncHealthConnect } from '@/data/sync';
import { dateToText } from '@/domain/date-text';
import { localDateStr } from '@/domain/dates';
import { translate } from '@/i18n';
import { now } from '@/platform/clock';
import { onResume } from '@/platform/lifecycle';

const reader = () => import('@/data/sources/health-connect');
const { healthConnectEnabled } = settings;

/** The state and the actions of the Health Connect card. */
export class HealthConnectState {
  availability = $state('checking');
  /** How many types of data may be read. */
  granted = $state(0);
  isSyncing = $state(false);
  isAsking = $state(false);
  /** When the phone last read the data while the app was closed. */
  inBackground = $state<string | null>(null);

  #checked = this.#check();

  async #check(): Promise<void> {
    try {
      const { checkAvailability, getGrantedPermissions, lastBackgroundSync } = await reader();
      this.inBackground = await lastBackgroundSync().catch(() => null);
      this.granted = (await getGrantedPermissions()).read.length;
      this.availability = await checkAvailability();
    } catch {
      this.availability = 'NotSupported';
    }
  }

  /**
   * Checks the permissions again whenever the person comes back to the app, because they may have
   * changed them in the phone's settings. Returns a function that ends this.
   */
  follow(): () => void {
    const listening = onResume(() => void (this.#checked = this.#check()));
    return () => void listening.then((listener) => listener.remove());
  }

  /** Asks for permissions. If none is given, Health Connect stays switched off. */
  async turnOn(): Promise<void> {
    if (this.isAsking) return;
    this.isAsking = true;
    try {
      await this.#checked;
      if (this.availability !== 'Available') {
        const isMissing = this.availability === 'NotInstalled';
        return showError(
          translate(`settings_wellness.hc.${isMissing ? 'not_installed' : 'not_supported'}`),
        );
      }
      const { requestPermissions } = await reader();
      this.granted = (await requestPermissions()).read.length;
      if (!this.granted) return showError(translate('settings_wellness.hc.perms_not_granted'));
      healthConnectEnabled.set(true);
      showSuccess(translate('settings_wellness.hc.enabled_success', { count: this.granted }));
    } finally {
      this.isAsking = false;
    }
    // Past days are read now for the statistics and goals, because later syncs read only today.
    await fetchPastHealth().catch(() => {});
  }

  readonly turn = (on: boolean) => (on ? void this.turnOn() : healthConnectEnabled.set(false));

  async sync(): Promise<void> {
    const today = localDateStr(now());
    this.isSyncing = true;
    try {
      const count = Object.keys(await syncHealthConnect(today)).length;
      const date = dateToText(today, settings.dateFormat.get());
      showSuccess(translate('settings_wellness.hc.synced_count', { count, date }));
    } catch (error) {
      const reason =
        (error as Error).message || translate('settings_import_export.toast.unknown_error');
      showError(translate('settings_wellness.hc.sync_failed', { error: reason }));
    }
    this.isSyncing = false;
  }
}
