import { writable } from 'svelte/store';
import type { Fast } from '@/domain/records';

/** The fast that runs, null when none does; undefined until that is known. */
export const activeFast = writable<Fast | null | undefined>();
/** The fasts of the last year, the latest first, maybe also the running one; undefined until known. */
export const fastHistory = writable<Fast[] | undefined>();
/** The last read failed. What was known before still stands. */
export const fastingLoadError = writable(false);

export function resetFastingState(): void {
  activeFast.set(undefined);
  fastHistory.set(undefined);
  fastingLoadError.set(false);
}
