import { writable } from 'svelte/store';
import { translate } from '@/i18n';

export interface ConfirmRequest {
  title: string;
  message: string;
  confirmText: string;
  cancelText: string;
  dangerous: boolean;
  resolve: (confirmed: boolean) => void;
}

export const confirmRequest = writable<ConfirmRequest | null>(null);

/**
 * Asks the person and returns whether they agreed. A new question replaces one that is still open, which
 * then counts as declined.
 */
export function confirmDialog(
  options: Partial<Omit<ConfirmRequest, 'resolve'>> = {},
): Promise<boolean> {
  return new Promise((resolve) =>
    confirmRequest.update((open) => {
      open?.resolve(false);
      return {
        title: translate('ui.sure'),
        message: '',
        confirmText: translate('ui.ok'),
        cancelText: translate('common.cancel'),
        dangerous: false,
        ...options,
        resolve,
      };
    }),
  );
}
