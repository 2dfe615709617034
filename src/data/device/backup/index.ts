/** Backups of a phone alone: everything on it in one file, made by hand or by themselves. */
export {
  deleteLocalBackup,
  listLocalBackups,
  localBackupUri,
  makeLocalBackup,
  restoreLocalBackup,
  type LocalBackupEntry,
} from './folder';
export type { Counts, OnProgress } from './format';
export { localBackupPlan, startLocalBackupScheduler } from './schedule';

/** What reads an archive is loaded when there is one. */
export const importLocalBackup: typeof import('./read').importLocalBackup = async (...values) =>
  (await import('./read')).importLocalBackup(...values);
