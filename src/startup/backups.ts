/** A phone alone makes its own backups. */
export const followBackups = async () =>
  (await import('@/data/device/backup')).startLocalBackupScheduler();
