import type { AccountOwnerTag } from '@/app/session';

/** The lists of a backup, in the order in which they are written. */
export const LISTS = [
  'foods',
  'meals',
  'recipes',
  'diary',
  'wellness',
  'workouts',
  'activity',
  'fasts',
] as const;
export type ListName = (typeof LISTS)[number];
export type Counts = Record<ListName | 'settings', number>;

export interface Manifest {
  version: number;
  exportedAt: string;
  appVersion: string;
  counts: Counts;
  includesImages: true;
  /** Whose numbers the `server_id`s are. */
  account?: AccountOwnerTag | null;
  /** What the phone called itself in `food_device`. */
  devices?: string[];
}

/** Tells how far a backup or its restore is. */
export type OnProgress = (percent: number, label: string) => void;

export const IMAGES = 'images/';
