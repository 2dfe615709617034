import { get, writable, type Readable } from 'svelte/store';
import { showError } from '@/app/notices';
import { isNative } from '@/app/runtime';
import { explain } from '@/app/server/explain';
import { ServerError } from '@/app/server/request';
import { AccountChanged, accountCheck } from '@/data/api/account-check';
import { translate } from '@/i18n';

export { AccountChanged, accountCheck };

/** What a phone itself says of a failed connection is for engineers. */
const reasonOf = (error: unknown) =>
  isNative && error instanceof ServerError && error.offline
    ? explain(error)
    : (error as Error).message;

export interface Job<Values extends unknown[]> {
  isRunning: Readable<boolean>;
  /** Answers whether it was done; does nothing while it runs. */
  start: (...values: Values) => Promise<boolean>;
}

/** Work that outlives its screen. `failed` names the text that says so, with the reason. */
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
