/*
 * Compares a saved meal with the Panvelo recipe it came from and carries out the person's answer
 * to a change or deletion there. `check` sets `newer` or `isGone`, and the other methods act on
 * the editor. Refreshing and unlinking change only the typed form, so they reach the record when
 * the meal is saved, whereas removing deletes the record at once.
 */
import { confirmDialog, showSuccess } from '@/app/notices';
import { settings } from '@/app/settings';
import { getPanveloRecipe } from '@/data/sources/panvelo';
import { isConfigured } from '@/data/sources/recipe-server';
import { isNewer, sourceNumber, updatedFromSource } from '@/domain/linked-recipe';
import type { MealForm } from '@/domain/meal-form';
import { mapPanveloRecipe, type PanveloRecipe } from '@/domain/food-sources/recipe-servers';
import { translate } from '@/i18n';
import type { MealEditor } from '../meal-editor.svelte';

/** A recipe that was imported from another app, and whether it has changed there. */
export class LinkedRecipe {
  /** The recipe in the other app, if it is newer. */
  newer = $state.raw<PanveloRecipe | null>(null);
  /**
   * Set only when the server has answered. A failed request leaves it as it was, so an outage
   * doesn't pass for a deleted recipe.
   */
  isGone = $state(false);

  constructor(readonly editor: MealEditor) {}

  /** Looks for a newer version. A failure is only logged, because nobody has asked for this. */
  async check(): Promise<void> {
    const { id, updated_at, _shared_by, ...meal } = this.editor.meal;
    const number = sourceNumber(meal);
    // Skips meals that aren't saved yet, that belong to somebody else or that have no source
    // number, before any request is made.
    if (!id || !updated_at || _shared_by || !number) return;
    if (!settings.panveloEnabled.get() || !isConfigured('panvelo')) return;
    try {
      const recipe = await getPanveloRecipe(number);
      this.isGone = !recipe;
      // The recipe's time is compared with that of the saved meal. A missing recipe passes
      // undefined here.
      if (isNewer(recipe?.updated_at, updated_at)) this.newer = recipe;
    } catch (error) {
      console.warn('[editor] Panvelo did not answer:', (error as Error).message);
    }
  }

  /**
   * Hides the newer version only in this object. Nothing is stored, so a later `check` can find it
   * again.
   */
  readonly dismiss = () => {
    this.newer = null;
  };
  /**
   * May only be called while `newer` is set, since it is read without a check. For the same reason
   * `dismiss` comes after the mapping.
   */
  readonly refresh = () => {
    const { typed } = this.editor;
    typed.form = updatedFromSource(
      $state.snapshot(typed.form) as MealForm,
      mapPanveloRecipe(this.newer!),
    );
    this.dismiss();
    showSuccess(translate('meal_editor.pv_refresh.refreshed_toast'));
  };

  readonly unlink = async () => {
    const agreed = await confirmDialog({
      title: translate('meal_editor.pv_deleted.unlink_title'),
      message: translate('meal_editor.pv_deleted.unlink_message'),
      confirmText: translate('meal_editor.pv_deleted.unlink'),
    });
    if (!agreed) return;
    // All three source fields are cleared together. `check` reads the editor's record and not the
    // form, so it still sees the link until the meal is saved.
    const source = { source_app: null, source_external_id: null, source_url: null };
    this.editor.typed.form.source = source;
  };
  readonly remove = async () => {
    const agreed = await confirmDialog({
      title: translate('meal_editor.pv_deleted.delete_title'),
      message: translate('meal_editor.pv_deleted.delete_message'),
      confirmText: translate('meal_editor.pv_deleted.delete'),
      dangerous: true,
    });
    // The editor's own `remove` also ends the draft, shows the message and leaves the screen, and
    // it reports a failure itself.
    if (agreed) await this.editor.remove();
  };
}
