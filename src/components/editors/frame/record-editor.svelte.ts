import { showError } from '@/app/notices';
import { explain } from '@/app/server/explain';
import { translate, type TextKey } from '@/i18n';
import { keepOpening, type Opening } from './opening';

/** What the editors of foods and meals have in common. */
export abstract class RecordEditor<Opened extends Opening> {
  busy = $state(false);
  /** Saving was tried without a name. */
  nameless = $state(false);
  /** The screen was left, maybe while it was saving. */
  protected isGone = false;

  constructor(protected opening: Opened) {}

  protected reopenWith(changes: Partial<Opened>): void {
    this.opening = { ...this.opening, ...changes };
    if (!this.isGone) keepOpening(this.opening);
  }

  /** One thing at a time: a second tap while it runs does nothing. */
  protected async work(failure: TextKey, work: () => Promise<void>): Promise<void> {
    if (this.busy) return;
    this.busy = true;
    try {
      await work();
    } catch (error) {
      showError(translate(failure, { error: explain(error) }));
    } finally {
      this.busy = false;
    }
  }
}
