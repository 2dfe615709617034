/*
 * Lists the server's backups, keeps their schedule, and creates, deletes, downloads and restores
 * them. Creating and both kinds of restore pass their work and a handler for failures to the
 * inherited run, while the other actions catch their own errors. Downloads and restores share one
 * progress value, where null means that there is nothing to show. A restore ends by reloading the
 * page, so only its failure clears the progress.
 */
import { showError, showSuccess } from '@/app/notices';
import { explain } from '@/app/server/explain';
import type { ServerError } from '@/app/server/request';
import { Sending } from '@/components/ui/sending.svelte';
import {
  changeBackupPlan,
  createBackup,
  deleteBackup,
  listBackups,
  readBackupPlan,
  restoreBackup,
  restoreFile,
  saveBackup,
  type StoredBackup,
} from '@/data/api/full-backup';
import type { BackupSchedule } from '@/domain/backup-schedule';
import { translate } from '@/i18n';
import { pause } from '@/platform/pause';

/**
 * The progress bar reaches this percentage when the upload is complete. The rest is for the
 * server's work.
 */
const UPLOAD = 85;

/** The server's backups, and what administrators do with them. */
export class ServerBackups extends Sending {
  /**
   * Undefined until a listing has succeeded. A later failure leaves the old list in place.
   */
  list = $state.raw<StoredBackup[]>();
  /** Undefined until the server has answered, null if the schedule couldn't be read. */
  plan = $state.raw<BackupSchedule | null>();
  isSaving = $state(false);
  progress = $state.raw<{ percent: number; label: string } | null>(null);

  async loadFullBackups(): Promise<void> {
    try {
      this.list = await listBackups();
    } catch (error) {
      // The cast checks nothing: for another kind of error both fields are simply undefined. The
      // server's own reason comes first, then a text with the status, and without a status the
      // general explanation.
      const { reason, status } = error as ServerError;
      const failed = () =>
        translate('settings_backup.toast.cant_load_backups', { status: status! });
      showError(reason ?? (status ? failed() : explain(error)));
    }
  }

  async loadSchedule(): Promise<void> {
    // A failed reading keeps the schedule that is already known. It gives null only if there was
    // none before.
    this.plan = await readBackupPlan().catch(() => this.plan ?? null);
  }

  async changePlan(change: object): Promise<void> {
    // Without a schedule there is nothing to merge the change into, and a locked one isn't
    // changed.
    if (!this.plan || this.plan.envLocked) return;
    // Shows the change at once, before the server answers. A new object is needed because the
    // state is raw.
    this.plan = { ...this.plan, ...change };
    this.isSaving = true;
    try {
      // The server's answer replaces the assumed schedule, so what it adjusted is shown too.
      this.plan = await changeBackupPlan(change);
    } catch (error) {
      const { reason, status } = error as ServerError;
      showError(reason ?? (status ? translate('common.errors.save_failed') : explain(error)));
      // The form already shows the change that failed, so the schedule is read again.
      await this.loadSchedule();
    }
    this.isSaving = false;
  }

  create(): Promise<void> {
    // Listing handles its own errors, so a failure there isn't reported as a failed backup.
    const make = async () => {
      await createBackup();
      showSuccess(translate('settings_backup.toast.full_backup_created'));
      await this.loadFullBackups();
    };
    return this.run(make, (error) =>
      showError((error as ServerError).reason ?? translate('settings_backup.toast.backup_failed')),
    );
  }

  async remove(name: string): Promise<void> {
    try {
      await deleteBackup(name);
      showSuccess(translate('settings_backup.toast.backup_deleted'));
      await this.loadFullBackups();
    } catch {
      showError(translate('common.errors.delete_failed'));
    }
  }

  async save(name: string): Promise<void> {
    // The part is a fraction of one: 0.427 becomes 43 percent.
    const show = (part: number) => {
      const percent = Math.round(part * 100);
      this.progress = { percent, label: translate('updates.downloading', { percent }) };
    };
    // Shows the bar before the first report arrives.
    show(0);
    try {
      await saveBackup(name, show);
      showSuccess(translate('settings_backup.toast.saved_to_downloads', { name }));
    } catch (error) {
      showError(explain(error));
    }
    this.progress = null;
  }

  restore(name: string): Promise<void> {
    const goBack = async () => {
      const label = translate('settings_backup.progress.restoring_backup');
      // A fixed value, because restoreBackup is given no callback to report its progress.
      this.progress = { percent: 40, label };
      await restoreBackup(name);
      await this.#startAnew(1500);
    };
    return this.run(goBack, (error) => {
      const { reason, status } = error as ServerError;
      const failed = translate('settings_backup.toast.restore_failed');
      showError(reason ?? (status ? failed : restoreFailed(explain(error))));
      this.progress = null;
    });
  }

  restoreFrom(file: File): Promise<void> {
    const upload = async () => {
      this.progress = { percent: 0, label: translate('settings_backup.progress.uploading') };
      await restoreFile(file, (part) => {
        // Half of the upload gives 0.5 × 85 = 42.5, shown as 43, and the whole gives 85. The steps
        // to 95 and 100 are set by hand below.
        const percent = Math.round(part * UPLOAD);
        const label = translate('settings_backup.progress.uploading_pct', { percent });
        this.progress = { percent, label };
      });
      const label = translate('settings_backup.progress.restoring_on_server');
      this.progress = { percent: 95, label };
      // Without this pause the step to 100 would follow at once, and nobody could read the label.
      await pause(600);
      await this.#startAnew(1000);
    };
    return this.run(upload, (error) => {
      const { reason, status } = error as ServerError;
      const unknown = () =>
        translate('settings_backup.toast.server_error_prefix', { status: status! });
      // Without a status there was no answer, so the network is blamed. Status 413 means that the
      // request was too large; it is checked before the reason, so it has its own text in any
      // case.
      if (!status) showError(translate('common.errors.network_error_upload'));
      else if (status === 413) showError(translate('settings_backup.toast.upload_too_large'));
      else showError(restoreFailed(reason ?? unknown()));
      this.progress = null;
    });
  }

  /** Reloads the page, because all data that the screens hold may have changed. */
  async #startAnew(untilReload: number): Promise<void> {
    this.progress = { percent: 100, label: translate('settings_backup.progress.restore_complete') };
    await pause(untilReload);
    location.reload();
  }
}

/**
 * May stand below the class, because it is only called after the module has loaded.
 */
const restoreFailed = (error: string) =>
  translate('settings_backup.toast.restore_failed_prefix', { error });
