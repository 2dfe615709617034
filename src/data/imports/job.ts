import { get, writable, type Readable } from 'svelte/store';
import { showError } from '@/app/notices';
import { isNative } from '@/app/runtime';
import { explain } from '@/app/server/explain';
import { ServerError } from '@/app/server/request';
import { AccountChanged, accountCheck } from '@/data/api/account-check';
import { translate } from '@/i18n';

export { AccountChanged, accountCheck };

/** The phone's own words for a failed connection are technical. */
const reasonOf = (error: unknown) =>
  isNative && error instanceof ServerError && error.offline
    ? explain(error)
    : (error as Error).message;

export interface Job<Values extends unknown[]> {
  isRunning: Readable<boolean>;
  /** Returns whether the work was done. Does nothing while it is running already. */
  start: (...values: Values) => Promise<boolean>;
}

/**
 * Makes a job that goes on when its screen is closed. `failed` names the message for a failure,
 * which includes the reason.
 */
export function job<Values extends unknown[]>(
  failed: 'import_failed_prefix' | 'export_failed_prefix',
  work: (check: () => void, ...values: Values) => Promise<void>,
): Job<Values> {
  const isRunning = writable(false);
  async function start(...values: Values): Promise<boolean> {
    if (get(isRunning)) return false;
    isRunning.set(true);
    try {
      await work(accountCheck(), ...values);
      return true;
    } catch (error) {
      if (error instanceof AccountChanged) return false;
      console.error('[job]', error);
      const reason = reasonOf(error) || translate('settings_import_export.toast.unknown_error');
      showError(translate(`settings_import_export.toast.${failed}`, { error: reason }));
      return false;
    } finally {
      isRunning.set(false);
    }
  }
  return { isRunning, start };
}
