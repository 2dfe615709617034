import type { AccountOwnerTag } from '@/app/session';

/** The lists in a backup, in the order in which they are written. */
export const BACKUP_LISTS = [
  'foods',
  'meals',
  'recipes',
  'diary',
  'wellness',
  'workouts',
  'activity',
  'fasts',
] as const;
export type ListName = (typeof BACKUP_LISTS)[number];
export type BackupCounts = Record<ListName | 'settings', number>;

export interface Manifest {
  version: number;
  exportedAt: string;
  appVersion: string;
  counts: BackupCounts;
  includesImages: true;
  /** The account whose ids are in `server_id`. */
  account?: AccountOwnerTag | null;
  /** The ids by which the phone called itself in `food_device`. */
  devices?: string[];
}

/** Reports the progress of a backup or a restore. */
export type OnBackupProgress = (percent: number, label: string) => void;

export const IMAGES_FOLDER = 'images/';
