import { showError } from '@/app/notices';
import { explain } from '@/app/server/explain';
import type { Proposal } from '@/assistant/turn';
import { translate } from '@/i18n';

/** A card with the model's proposal, until the person has decided. */
export class Card {
  /** The meal to log to; null logs it nowhere. */
  meal = $state<number | null>(null);
  isSaving = $state(false);
  /** What was done, in words; empty before that. */
  outcome = $state('');

  constructor(readonly proposal: Proposal) {
    if (proposal.kind === 'calories') this.meal = proposal.meal;
  }

  /** Runs one save at a time, so that a second tap makes no second entry. */
  async save(work: () => Promise<string>): Promise<void> {
    if (this.isSaving || this.outcome) return;
    this.isSaving = true;
    try {
      this.outcome = await work();
    } catch (error) {
      showError(`${translate('common.errors.save_failed')}: ${explain(error)}`);
    } finally {
      this.isSaving = false;
    }
  }
}
