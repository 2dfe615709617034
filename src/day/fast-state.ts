import { writable } from 'svelte/store';
import type { Fast } from '@/domain/records';

/** The running fast, or null if there is none. Undefined until that is known. */
export const activeFast = writable<Fast | null | undefined>();
/**
 * The fasts of the last year, the latest first. It may include the running one. Undefined until
 * they are known.
 */
export const fastHistory = writable<Fast[] | undefined>();
/** Whether the last read failed. What was known before is still shown. */
export const fastingLoadError = writable(false);

export function resetFastingState(): void {
  activeFast.set(undefined);
  fastHistory.set(undefined);
  fastingLoadError.set(false);
}
