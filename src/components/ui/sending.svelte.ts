import { showError } from '@/app/notices';
import { explain } from '@/app/server/explain';

/** Runs what takes time, such as sending a form. While it is running, a second tap does nothing. */
export class Sending {
  busy = $state(false);

  /** Does the work. If it fails, the error is shown, unless `fail` does something else. */
  async run(
    work: () => unknown,
    fail: (error: unknown) => unknown = (error) => showError(explain(error)),
  ): Promise<void> {
    if (this.busy) return;
    this.busy = true;
    try {
      await work();
    } catch (error) {
      await fail(error);
    } finally {
      this.busy = false;
    }
  }
}

/**
 * Reloads the page after some milliseconds. The promise never resolves, so that its caller stays
 * busy until then.
 */
export function reloadPage(pause = 0): Promise<never> {
  setTimeout(() => location.reload(), pause);
  return new Promise(() => {});
}
