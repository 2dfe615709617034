/*
 * Lists the backups that are stored on the device, and creates, restores, imports, deletes and
 * shares them. Creating and restoring pass their work and a handler for failures to the inherited
 * run, while the other actions catch their own errors. After creating or deleting, the list is
 * read again; after restoring, the whole page is reloaded. The long jobs share one progress text,
 * which their callbacks rewrite as the work goes on.
 */
import { confirmDialog, showError, showSuccess } from '@/app/notices';
import { explain } from '@/app/server/explain';
import { settings } from '@/app/settings';
import { reloadPage, Sending } from '@/components/ui/sending.svelte';
import {
  deleteLocalBackup,
  importLocalBackup,
  listLocalBackups,
  localBackupUri,
  makeLocalBackup,
  restoreLocalBackup,
  type LocalBackupEntry,
  type OnBackupProgress,
} from '@/data/device/backup';
import { isRhythm, usableRetention, usableTime } from '@/domain/backup-schedule';
import { translate } from '@/i18n';

/**
 * If explain has no words for an error, its plain text is used, so that the message doesn't end in
 * nothing.
 */
const message = (error: unknown) => explain(error) || String(error);

/** The backups of a phone alone, and what can be done with them. */
export class DeviceBackups extends Sending {
  /**
   * Undefined until a listing has succeeded. A later failure keeps the old list. The state is raw,
   * so a change is only seen when a new array is assigned.
   */
  entries = $state.raw<LocalBackupEntry[]>();
  /** The progress in words. Empty while nothing is running. */
  progress = $state('');

  /**
   * An arrow function, because it is handed over as a callback and would lose its "this" as a
   * method. A percentage of 41.6 is shown as 42.
   */
  readonly #follow: OnBackupProgress = (percent, label) => {
    const values = { percent: Math.round(percent), label };
    this.progress = translate('settings_backup.progress.percent_label', values);
  };

  /**
   * Errors end here in a message. So a backup that was made still counts as a success in create if
   * only the listing after it fails.
   */
  async load(): Promise<void> {
    try {
      this.entries = await listLocalBackups();
    } catch (error) {
      console.error('[backup] list failed:', message(error));
      const status = message(error);
      showError(translate('settings_backup.toast.cant_load_backups', { status }));
    }
  }

  create(): Promise<void> {
    const make = async () => {
      this.progress = translate('settings_backup.progress.starting');
      await makeLocalBackup({ onProgress: this.#follow });
      showSuccess(translate('settings_backup.toast.backup_created'));
      await this.load();
      this.progress = '';
    };
    // An error skips the end of make, so the progress has to be emptied here too.
    return this.run(make, (error) => {
      console.error('[backup] export failed:', error);
      const values = { error: message(error) };
      showError(translate('settings_backup.toast.backup_failed_prefix', values));
      this.progress = '';
    });
  }

  async restore(name: string): Promise<void> {
    // Checked before the dialog, so that nobody is asked to confirm a restore while another job is
    // running.
    if (this.busy) return;
    const isMeant = await confirmDialog({
      title: translate('settings_backup.dialogs.restore_title'),
      message: translate('settings_backup.confirm.restore_local', { name }),
      confirmText: translate('settings_backup.dialogs.restore_confirm'),
      cancelText: translate('settings_backup.dialogs.cancel'),
    });
    if (isMeant) await this.#bringBack(() => restoreLocalBackup(name, this.#follow));
  }

  /**
   * Asks no question itself, unlike restore. As an arrow function it can be handed to a component
   * without losing "this".
   */
  restoreFile = (file: File) =>
    this.#bringBack(() => importLocalBackup(file, { onProgress: this.#follow }));

  /**
   * Shared by both ways to restore. It takes a function rather than a promise, so that the work
   * starts inside run and its errors reach the handler below.
   */
  #bringBack(work: () => ReturnType<typeof restoreLocalBackup>): Promise<void> {
    const bring = async () => {
      this.progress = translate('settings_backup.progress.reading');
      const { counts } = await work();
      showSuccess(translate('settings_backup.toast.restored_summary', { ...counts }));
      // The screens have to read the restored data.
      await reloadPage(1500);
    };
    // Only a failure empties the progress here, because success ends with a reload of the page.
    return this.run(bring, (error) => {
      console.error('[backup] import failed:', error);
      const values = { error: message(error) };
      showError(translate('settings_backup.toast.restore_failed_prefix', values));
      this.progress = '';
    });
  }

  async remove(name: string): Promise<void> {
    const isMeant = await confirmDialog({
      title: translate('settings_backup.dialogs.delete_backup_title'),
      message: translate('settings_backup.confirm.delete_local', { name }),
      confirmText: translate('settings_backup.dialogs.delete_backup_confirm'),
      cancelText: translate('settings_backup.dialogs.cancel'),
      dangerous: true,
    });
    // Nothing is touched before the person has agreed.
    if (!isMeant) return;
    try {
      await deleteLocalBackup(name);
      showSuccess(translate('settings_backup.toast.backup_deleted'));
      await this.load();
    } catch (error) {
      console.error('[backup] delete failed:', error);
      showError(`${translate('common.errors.delete_failed')}: ${message(error)}`);
    }
  }

  async share(name: string): Promise<void> {
    try {
      const uri = await localBackupUri(name);
      const texts = {
        title: translate('settings_backup.share.title'),
        text: name,
        dialogTitle: translate('settings_backup.share.dialog_title'),
      };
      // The module is loaded only when something is shared. If loading or sharing fails, the
      // backup file is still there, so the person is told where it is instead of seeing an error.
      // The outer catch is left for a file whose address can't be found.
      await import('@/platform/share')
        .then(({ shareFile }) => shareFile(uri, texts))
        .catch(() => showSuccess(translate('settings_backup.toast.share_saved_at', { uri })));
    } catch (error) {
      console.error('[backup] share failed:', error);
      const values = { error: message(error) };
      showError(translate('settings_backup.toast.share_failed_prefix', values));
    }
  }

  /** Changes the settings for automatic backups. Invalid values are ignored. */
  plan(change: { schedule?: string; time?: string; retention?: string }): void {
    const { localBackupSchedule, localBackupTime, localBackupRetention } = settings;
    const time = usableTime(change.time ?? '');
    const retention = usableRetention(change.retention);
    // Each value is checked by itself and stored only if it passes, so an unusable time doesn't
    // keep a valid schedule from being stored.
    if (isRhythm(change.schedule)) localBackupSchedule.set(change.schedule);
    if (time) localBackupTime.set(time);
    if (retention) localBackupRetention.set(retention);
  }
}
