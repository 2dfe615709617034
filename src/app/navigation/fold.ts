import { writable } from 'svelte/store';
import type { FoldPosture } from '@/domain/fold';

/** How a foldable device is held; null on every other. */
export const fold = writable<FoldPosture | null>(null);
