import { showError, showSuccess } from '@/app/notices';
import { settings } from '@/app/settings';
import { fetchPastHealth, syncHealthConnect } from '@/data/sync';
import { localDateStr } from '@/domain/dates';
import { translate } from '@/i18n';
import { now } from '@/platform/clock';
import { onResume } from '@/platform/lifecycle';

const reader = () => import('@/data/sources/health-connect');
const { healthConnectEnabled } = settings;

const count = (number: number, thing: string) => `${number} ${thing}${number === 1 ? '' : 's'}`;

/** What the settings show of the phone's own health data, and do about them. */
export class HealthConnectState {
  availability = $state('checking');
  /** How many types of data may be read. */
  granted = $state(0);
  isSyncing = $state(false);
  isAsking = $state(false);
  /** When the phone last read them while the app was closed. */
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

  /** The phone's own switches may have changed while somebody was there. Answers how to stop. */
  follow(): () => void {
    const listening = onResume(() => void (this.#checked = this.#check()));
    return () => void listening.then((listener) => listener.remove());
  }

  /** Stays off unless there is something to read. */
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
    // Statistics and goals have something to show at once. Today is read again with every sync.
    await fetchPastHealth().catch(() => {});
  }

  readonly turn = (on: boolean) => (on ? void this.turnOn() : healthConnectEnabled.set(false));

  async sync(): Promise<void> {
    const today = localDateStr(now());
    this.isSyncing = true;
    try {
      const metrics = Object.keys(await syncHealthConnect(today)).length;
      showSuccess(`Synced ${count(metrics, 'Health Connect metric')} for ${today}`);
    } catch (error) {
      showError(`Health Connect sync failed: ${(error as Error).message || 'Unknown error'}`);
    }
    this.isSyncing = false;
  }

  readonly readable = $derived(`${count(this.granted, 'data type')} readable from Health Connect`);
}
