import { showError } from '@/app/notices';
import { explain } from '@/app/server/explain';
import { Sending } from '@/components/ui/sending.svelte';
import { translate, type TextKey } from '@/i18n';
import { keepOpening, type Opening } from './opening';

/** The part that the editors of foods and meals share. */
export abstract class RecordEditor<Opened extends Opening> extends Sending {
  /** Whether the person has tried to save without a name. */
  nameless = $state(false);
  /** Whether the screen was left, perhaps while it was saving. */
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
