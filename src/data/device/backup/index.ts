/**
 * Backups of a phone alone. One file contains all its data, and it is made on demand or
 * automatically.
 */
export {
  deleteLocalBackup,
  listLocalBackups,
  localBackupUri,
  makeLocalBackup,
  restoreLocalBackup,
  type LocalBackupEntry,
} from './folder';
export type { BackupCounts, OnBackupProgress } from './format';
export { localBackupPlan, startLocalBackupScheduler } from './schedule';

/** The code that reads a backup is loaded when it is needed. */
export const importLocalBackup: typeof import('./read').importLocalBackup = async (...values) =>
  (await import('./read')).importLocalBackup(...values);
