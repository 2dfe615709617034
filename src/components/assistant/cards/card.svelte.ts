import { showError } from '@/app/notices';
import { explain } from '@/app/server/explain';
import type { Proposal } from '@/assistant/turn';
import { translate } from '@/i18n';

/** A proposal until the person has decided. */
export class Card {
  /** Where it is logged to; null is nowhere. */
  meal = $state<number | null>(null);
  isSaving = $state(false);
  /** What was done. */
  outcome = $state('');

  constructor(readonly proposal: Proposal) {
    if (proposal.kind === 'calories') this.meal = proposal.meal;
  }

  /** One write at a time: a second tap is no second entry. */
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
