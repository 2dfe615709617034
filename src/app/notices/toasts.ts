import { writable, type Readable } from 'svelte/store';

export interface Toast {
  id: number;
  message: string;
  /** `said` is only heard, by people who can't see what has changed on the screen. */
  type: 'default' | 'success' | 'error' | 'info' | 'said';
}

const shown = writable<Toast[]>([]);
let lastId = 0;

/** The toasts on the screen, oldest first. */
export const toasts: Readable<Toast[]> = { subscribe: shown.subscribe };

export function showToast(message: string, duration = 3000, type: Toast['type'] = 'default'): void {
  const id = ++lastId;
  shown.update((all) => [...all, { id, message, type }]);
  setTimeout(() => shown.update((all) => all.filter((toast) => toast.id !== id)), duration);
}
export const showSuccess = (message: string) => showToast(message, 2500, 'success');
export const showError = (message: string) => showToast(message, 4000, 'error');
export const say = (message: string) => showToast(message, 2500, 'said');
export const showInfo = (message: string) => showToast(message, 3000, 'info');
