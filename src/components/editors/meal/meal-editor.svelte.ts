import { createContext } from 'svelte';
import { navigateBack } from '@/app/navigation';
import { showError, showSuccess } from '@/app/notices';
import { accountGeneration } from '@/app/session';
import { ZvApi } from '@/data/api';
import { clearMealEditorState } from '@/day';
import type { ServerId } from '@/domain/ids';
import { formOfMeal, type MealForm, mealOfForm } from '@/domain/meal-form';
import type { Meal, MealDraft } from '@/domain/records';
import { translate } from '@/i18n';
import { DraftKeeper } from '../frame/draft.svelte';
import { RecordEditor } from '../frame/record-editor.svelte';
import { storePhoto } from '../photo/store';
import type { MealOpening } from './opening';
import { TypedMeal } from './typed-meal.svelte';

/** The state of the editor for meals and recipes. */
export class MealEditor extends RecordEditor<MealOpening> {
  /** The record that the form was made from. It has an id as soon as the meal exists. */
  meal = $state.raw<Partial<MealDraft>>({});
  /** The owner, if the meal belongs to somebody else. Then it can only be copied. */
  readonly sharedBy = $derived(this.meal._shared_by);
  readonly typed: TypedMeal;
  readonly draft: DraftKeeper<MealForm>;

  constructor(opening: MealOpening, meal: Partial<MealDraft>) {
    super(opening);
    this.meal = meal;
    const isRecipe = meal.is_recipe === undefined ? opening.isRecipe : !!meal.is_recipe;
    this.typed = new TypedMeal(formOfMeal(meal, isRecipe));
    this.draft = new DraftKeeper('meal', this.typed, opening);
    if (!this.sharedBy) this.draft.restore();
  }

  /** Called when the screen is left, which may happen while it saves. */
  readonly end = (): void => {
    this.isGone = true;
    this.draft.keepNow();
  };

  readonly save = async (): Promise<void> => {
    const { form } = this.typed;
    this.nameless = !form.name.trim();
    if (this.nameless) return;
    if (!form.items.length) return showError(translate('meal_editor.errors.no_ingredients'));
    await this.work('food_editor.toast.save_failed', async () => {
      const account = accountGeneration();
      await this.#store();
      if (accountGeneration() !== account) return;
      this.draft.end();
      await this.#finish(translate('food_editor.saved'));
    });
  };

  async #store(): Promise<void> {
    const { form } = this.typed;
    form.imgUrl = await storePhoto(form.imgUrl);
    const meal = mealOfForm($state.snapshot(form) as MealForm, this.meal);
    const { id, imgUrl } = meal.id
      ? await ZvApi.updateMeal(meal.id, meal)
      : await this.#create(meal);
    this.meal = { ...meal, id, imgUrl };
  }

  /**
   * Creates the meal. If an earlier try has reached the server, the server returns that meal, and
   * it is updated with the changes made since.
   */
  async #create(meal: MealDraft): Promise<Meal> {
    const { key: client_key, isSent } = this.opening;
    this.reopenWith({ isSent: true });
    const made = await ZvApi.createMeal({ ...meal, client_key });
    // The meal exists now, so another try must change it.
    this.draft.moveTo(made.id);
    this.reopenWith({ id: made.id });
    this.meal = { ...this.meal, id: made.id };
    return isSent ? ZvApi.updateMeal(made.id, meal) : made;
  }

  /** Makes a copy of somebody else's meal, which then belongs to the person. */
  readonly copy = () =>
    this.work('food_editor.toast.save_copy_failed', async () => {
      await ZvApi.copyMeal(this.meal.id as ServerId);
      await this.#finish(translate('food_editor.toast.saved_copy'));
    });

  /** Deletes the meal. Diary entries that were logged from it stay. */
  readonly remove = () =>
    this.work('common.errors.delete_failed', async () => {
      await ZvApi.deleteMeal(this.meal.id!);
      this.draft.end();
      await this.#finish(translate('meal_editor.pv_refresh.deleted_toast'));
    });

  async #finish(done: string): Promise<void> {
    showSuccess(done);
    if (this.isGone) return;
    clearMealEditorState();
    await navigateBack();
  }
}

export const [getMealEditor, setMealEditor] = createContext<MealEditor>();
