import { showError } from '@/app/notices';
import { explain } from '@/app/server/explain';

/** A form that is sent, or a tap that takes time: while one runs, a second does nothing. */
export class Sending {
  busy = $state(false);

  /** Does the work. What goes wrong is told as an error, or in the way that `fail` does it. */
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

/** Loads the page anew after some milliseconds. Never resolves: who awaits it is busy until then. */
export function reloadPage(pause = 0): Promise<never> {
  setTimeout(() => location.reload(), pause);
  return new Promise(() => {});
}
