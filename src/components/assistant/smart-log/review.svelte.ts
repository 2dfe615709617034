/*
 * Carries a sentence through typing, parsing, reviewing and saving. `parse()` gets matches from
 * `understand()`, `show()` turns them into rows that can be changed, and `save()` hands the rows
 * with values to `saveRows()`. A failure goes back to the step where the person can try again,
 * with `error` set. After `leave()`, errors of parsing are dropped, but the outcome of a save is
 * still announced.
 */
import { get } from 'svelte/store';
import { showError, showSuccess } from '@/app/notices';
import { explain } from '@/app/server/explain';
import { mealCalled } from '@/assistant/words';
import { dayLabel } from '@/components/ui/day-label';
import { currentDate } from '@/day';
import type { DateKey } from '@/domain/records';
import { translate } from '@/i18n';
import { ReviewRow } from './row.svelte';
import { saveRows } from './save';
import { understand, type Understood } from './understand';

/** The steps from a sentence to entries in the diary: typing, parsing, reviewing, saving. */
export class Review {
  step = $state<'input' | 'parsing' | 'review' | 'saving'>('input');
  text = $state('');
  /** The word for the meal. Null if none was named. */
  mealWord = $state<string | null>(null);
  /**
   * Raw state notices only a new array, so rows are replaced and never pushed or spliced.
   */
  rows = $state.raw<readonly ReviewRow[]>([]);
  error = $state('');
  readonly #closing = new AbortController();

  constructor(
    private readonly date: DateKey,
    private readonly usualMeal: number,
    private readonly close: () => void,
  ) {}

  readonly toSave = $derived(this.rows.filter(({ hasValues }) => hasValues));

  /** Called when the sheet is gone. Later errors are shown as messages. */
  leave = () => this.#closing.abort();
  get #isClosed(): boolean {
    return this.#closing.signal.aborted;
  }

  show({ text, meal, matches }: Understood): void {
    this.text = text;
    this.mealWord = meal;
    // `??` keeps a named meal in slot 0, where `||` would put the usual meal in its place.
    const slot = mealCalled(meal) ?? this.usualMeal;
    this.rows = matches.map((match) => new ReviewRow(match, slot));
    this.step = this.rows.length ? 'review' : 'input';
  }

  edit = () => {
    this.step = 'input';
    this.rows = [];
    this.mealWord = null;
    this.error = '';
  };

  remove(row: ReviewRow): void {
    this.rows = this.rows.filter((one) => one !== row);
    if (!this.rows.length) this.edit();
  }

  parse = async () => {
    this.error = '';
    if (!this.text.trim()) return;
    this.step = 'parsing';
    try {
      this.show(await understand(this.text, this.#closing.signal));
      if (!this.rows.length) this.error = translate('smart_log.nothing_found');
    } catch (error) {
      // Leaving aborts the question, and the error which that causes concerns nobody any more.
      if (this.#isClosed) return;
      console.error('[smart-log] parse failed:', error);
      this.error = explain(error) || translate('smart_log.parse_failed');
      this.step = 'input';
    }
  };

  save = async () => {
    if (this.step !== 'review' || !this.toSave.length) return;
    this.error = '';
    // Set before the first `await`, so a second tap returns at the check above. It stays 'saving'
    // after success, so a late tap can't log the rows again.
    this.step = 'saving';
    try {
      const count = await saveRows(this.toSave, this.date);
      const isInView = get(currentDate) === this.date;
      const day = dayLabel(this.date, translate);
      showSuccess(
        isInView
          ? translate('smart_log.logged', { count })
          : translate('smart_log.logged_on', { count, day }),
      );
      if (!this.#isClosed) this.close();
    } catch (error) {
      console.error('[smart-log] save failed:', error);
      this.error = `${translate('common.errors.save_failed')}: ${explain(error)}`;
      this.step = 'review';
      if (this.#isClosed) showError(this.error);
    }
  };
}
