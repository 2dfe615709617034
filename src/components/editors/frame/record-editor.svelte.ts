import { showError } from '@/app/notices';
import { explain } from '@/app/server/explain';
import { Sending } from '@/components/ui/sending.svelte';
import { translate, type TextKey } from '@/i18n';
import { keepOpening, type Opening } from './opening';

/** What the editors of foods and meals have in common. */
export abstract class RecordEditor<Opened extends Opening> extends Sending {
  /** Saving was tried without a name. */
  nameless = $state(false);
  /** The screen was left, maybe while it was saving. */
  protected isGone = false;

  constructor(protected opening: Opened) {
    super();
  }

  protected reopenWith(changes: Partial<Opened>): void {
    this.opening = { ...this.opening, ...changes };
    if (!this.isGone) keepOpening(this.opening);
  }

  protected work = (failure: TextKey, work: () => Promise<void>): Promise<void> =>
    this.run(work, (error) => showError(translate(failure, { error: explain(error) })));
}
