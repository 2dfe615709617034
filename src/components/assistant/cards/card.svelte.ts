import { showError } from '@/app/notices';
import { explain } from '@/app/server/explain';
import type { Proposal } from '@/assistant/turn';
import { Sending } from '@/components/ui/sending.svelte';
import { translate } from '@/i18n';

/** A card with a proposal of the model, about which the person decides. */
export class Card extends Sending {
  /** The meal to log to. If it is null, nothing is logged. */
  meal = $state<number | null>(null);
  /** What was done, in words. Empty until the person has decided. */
  outcome = $state('');

  constructor(readonly proposal: Proposal) {
    super();
    if (proposal.kind === 'calories') this.meal = proposal.meal;
  }

  /** Runs one save at a time, so that a second tap makes no second entry. */
  async save(work: () => Promise<string>): Promise<void> {
    if (this.outcome) return;
    const failed = (error: unknown) =>
      showError(`${translate('common.errors.save_failed')}: ${explain(error)}`);
    await this.run(async () => (this.outcome = await work()), failed);
  }
}
