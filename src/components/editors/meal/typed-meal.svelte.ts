import { withoutPictures, withPictures } from '@/domain/ingredient';
import { cookedFrom, weightIn, type MealForm } from '@/domain/meal-form';
import type { Ingredient } from '@/domain/records';

/** The content of the meal editor's fields. */
export class TypedMeal {
  form = $state() as MealForm;
  readonly #loaded: MealForm;

  constructor(form: MealForm) {
    this.#loaded = form;
    this.form = form;
  }

  /**
   * Fills in a draft. The way in which the editor was opened decides whether it is a recipe, not
   * the draft.
   */
  fill(form: MealForm): void {
    const { isRecipe } = this.form;
    this.form = { ...form, isRecipe, items: withPictures(form.items, this.#loaded.items) };
  }
  /** The form as it is stored in a draft. */
  get forDraft(): MealForm {
    const form = $state.snapshot(this.form) as MealForm;
    return { ...form, items: withoutPictures(form.items) };
  }

  chooseUnit(unit: string): void {
    this.form.weight = weightIn(unit, this.form, this.#loaded);
    this.form.unit = unit;
  }

  #cook(items: Ingredient[]): void {
    Object.assign(this.form, cookedFrom(items, this.form));
  }
  readonly add = (items: readonly Ingredient[]) => this.#cook([...this.form.items, ...items]);
  readonly change = (place: number, item: Ingredient) =>
    this.#cook(this.form.items.with(place, item));
  readonly remove = (place: number) => this.#cook(this.form.items.toSpliced(place, 1));
  /** The order of the ingredients changes neither the weight nor the nutrition. */
  readonly sort = (items: Ingredient[]) => void (this.form.items = items);
}
