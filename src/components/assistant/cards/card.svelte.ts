import { showError } from '@/app/notices';
import { explain } from '@/app/server/explain';
import type { Proposal } from '@/assistant/turn';
import { Sending } from '@/components/ui/sending.svelte';
import { translate } from '@/i18n';

/** A card with the model's proposal, until the person has decided. */
export class Card extends Sending {
  /** The meal to log to; null logs it nowhere. */
  meal = $state<number | null>(null);
  /** What was done, in words; empty before that. */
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
