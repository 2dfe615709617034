/*
 * Holds what the updates section shows and carries out its actions. A check takes one of two ways:
 * the native app looks through the releases and fills `found`, while a browser asks the server and
 * its own page and fills `server`. Both ways return an error text, which is empty if all went
 * well, and `check` puts it on show. Checks share the counter `#run`, so one that was overtaken
 * writes nothing after its waits. Choices go to a field and to the stored state together.
 */
import { showError, showSuccess } from '@/app/notices';
import { isNative } from '@/app/runtime';
import { explain } from '@/app/server/explain';
import { ServerError } from '@/app/server/request';
import {
  checkForUpdate,
  askServer,
  hasReleases,
  isAdmin,
  lookForRelease,
  setServerUpdateCheck,
  type ServerUpdateStatus,
} from '@/app/updates/check';
import {
  getAutoCheck,
  getChannel,
  getLastChecked,
  isUpdateAvailable,
  noteOffNoticeSeen,
  setAutoCheck,
  setChannel,
  dismissForVersion,
} from '@/app/updates/stored-state';
import {
  clearUpdateCache,
  downloadAndInstallApk,
  getUpdateCacheInfo,
  isApkStaged,
  type UpdateCache,
} from '@/app/updates/packages';
import { checkForPwaUpdate } from '@/app/updates/page';
import type { ReleaseInfo, UpdateChannel } from '@/domain/releases';
import { SaidError } from '@/domain/text-key';
import { translate } from '@/i18n';
import { now } from '@/platform/clock';

/** Says that GitHub was asked too often, and until when. All else is usually over in a moment. */
const whyNot = (error: unknown) =>
  error instanceof SaidError || (error instanceof ServerError && error.status === 429)
    ? explain(error)
    : translate('updates.check_failed');

/** The state and the actions of the updates section. */
export class Updates {
  channel = $state<UpdateChannel>(getChannel());
  auto = $state(getAutoCheck());
  /** The newer release that the phone has found. */
  found = $state.raw<ReleaseInfo | null>(null);
  /** Whether the phone has read the list of releases, and it is still empty. */
  isBeforeFirst = $state(false);
  server = $state.raw<ServerUpdateStatus | null>(null);
  lastChecked = $state.raw(getLastChecked());
  cache = $state.raw<UpdateCache | null>(null);
  checking = $state(false);
  isStaged = $state(false);
  /** The progress of a download. Null if there is none. */
  percent = $state<number | null>(null);
  checkError = $state('');
  installError = $state('');

  /**
   * The number of the latest check. A check compares its own number with this after waiting.
   */
  #run = 0;

  async open(): Promise<void> {
    if (this.auto) await this.check();
    await this.#list();
  }

  /** Looks for updates. If several checks overlap, only the result of the latest one is shown. */
  async check({ force = false } = {}): Promise<void> {
    // If check 1 is still waiting when check 2 starts, `#run` is 2, so check 1 returns early
    // below. It leaves `checking` on, and check 2 switches it off.
    const run = ++this.#run;
    this.checking = true;
    this.checkError = '';
    const error = await (isNative ? this.#askList(force, run) : this.#askServer(force, run));
    if (run !== this.#run) return;
    this.checkError = error;
    this.checking = false;
  }

  async #askList(force: boolean, run: number): Promise<string> {
    if (!hasReleases()) return translate('updates.disabled');
    let error = '';
    // A failed request gives undefined and not null, so that `isBeforeFirst` below can tell a
    // failure from a search that found no release.
    const release = await (force ? lookForRelease() : checkForUpdate()).catch((cause: unknown) => {
      error = whyNot(cause);
      return undefined;
    });
    const isStaged = await isApkStaged(release ?? null);
    if (run !== this.#run) return '';
    this.found = release && isUpdateAvailable(release) ? release : null;
    // Only a forced check can set this. A later unforced one clears it again.
    this.isBeforeFirst = force && release === null;
    this.isStaged = isStaged;
    this.lastChecked = getLastChecked();
    return error;
  }

  async #askServer(force: boolean, run: number): Promise<string> {
    let error = '';
    // The server's failure is caught inside the list, because otherwise `Promise.all` would reject
    // and the result of the page check would be lost.
    const [hasPage, server] = await Promise.all([
      checkForPwaUpdate(),
      askServer({ force }).catch((cause: unknown) => {
        error = whyNot(cause);
        return null;
      }),
    ]);
    if (run !== this.#run) return '';
    this.server = server;
    // An admin sees the stored time. For others the check counts as done now if the page check
    // succeeded, and otherwise the earlier time stays.
    if (isAdmin()) this.lastChecked = getLastChecked();
    else if (hasPage) this.lastChecked = now();
    // An admin gets only the server's error. For anyone else a page check without success is a
    // failure too, even if the server answered.
    if (error || isAdmin() || hasPage) return error;
    return translate('updates.check_failed');
  }

  async changeChannel(channel: UpdateChannel): Promise<void> {
    this.channel = channel;
    setChannel(channel);
    // Results of the old channel are cleared first, so they aren't shown under the new one while
    // the check runs.
    this.found = this.server = this.lastChecked = null;
    await this.check({ force: true });
  }

  async toggleAuto(on: boolean): Promise<void> {
    this.auto = on;
    setAutoCheck(on);
    noteOffNoticeSeen();
    // Field and stored value have already changed here, so the switch moves at once. If the server
    // wasn't told, both are set back below and no check follows.
    const isTold = await setServerUpdateCheck(on);
    // A phone looks for updates itself. For browsers the server does, and it must know of the change.
    if (!isTold && !isNative && isAdmin()) {
      this.auto = !on;
      setAutoCheck(!on);
      return showError(translate('common.errors.save_failed'));
    }
    if (on) await this.check({ force: true });
  }

  async install(): Promise<void> {
    // Kept in a constant, so that the download goes on with the same release even if a check
    // replaces `found` meanwhile.
    const release = this.found;
    if (!release?.apkAsset) return;
    this.percent = 0;
    this.installError = '';
    try {
      await downloadAndInstallApk(release, (percent) => (this.percent = percent));
      showSuccess(translate('updates.install_starting'));
      const { cancelUpdateNotification } = await import('@/platform/update-notice');
      await cancelUpdateNotification();
    } catch (error) {
      this.installError = (error as Error).message || String(error);
      showError(translate('updates.install_failed'));
    }
    // Reached after a failure too, since the error was caught. The staged state and the list are
    // then read anew, as the download may have changed them.
    this.percent = null;
    this.isStaged = await isApkStaged(this.found);
    await this.#list();
  }

  skip(): void {
    dismissForVersion(this.found?.version);
    this.found = null;
  }

  async clearCache(): Promise<void> {
    await clearUpdateCache();
    await this.#list();
    this.isStaged = await isApkStaged(this.found);
    // Success is judged by the list that was just read again: any file still in it means that
    // deleting failed.
    if (this.cache?.files.length) showError(translate('common.errors.delete_failed'));
    else showSuccess(translate('updates.storage.cleared'));
  }

  #list = async () => void (this.cache = await getUpdateCacheInfo());
}
