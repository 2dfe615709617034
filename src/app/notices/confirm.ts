import { writable } from 'svelte/store';

export interface ConfirmRequest {
  title: string;
  message: string;
  confirmText: string;
  cancelText: string;
  dangerous: boolean;
  resolve: (confirmed: boolean) => void;
}

export const confirmRequest = writable<ConfirmRequest | null>(null);

/** Asks, and answers whether the person agreed. A newer question takes the place of one still open: that one is a no. */
export function confirmDialog(
  options: Partial<Omit<ConfirmRequest, 'resolve'>> = {},
): Promise<boolean> {
  return new Promise((resolve) =>
    confirmRequest.update((open) => {
      open?.resolve(false);
      return {
        title: 'Are you sure?',
        message: '',
        confirmText: 'OK',
        cancelText: 'Cancel',
        dangerous: false,
        ...options,
        resolve,
      };
    }),
  );
}
