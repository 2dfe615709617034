import { withoutPictures, withPictures } from '@/domain/ingredient';
import { cookedFrom, type MealForm } from '@/domain/meal-form';
import type { Ingredient } from '@/domain/records';

/** What stands in the fields of the meal editor. */
export class TypedMeal {
  form = $state() as MealForm;
  readonly #loaded: readonly Ingredient[];

  constructor(form: MealForm) {
    this.#loaded = form.items;
    this.form = form;
  }

  /** Fills in a draft. Whether it is a recipe is decided by how the editor was opened, not by the draft. */
  fill(form: MealForm): void {
    const { isRecipe } = this.form;
    this.form = { ...form, isRecipe, items: withPictures(form.items, this.#loaded) };
  }
  /** The form for a draft. */
  get kept(): MealForm {
    const form = $state.snapshot(this.form) as MealForm;
    return { ...form, items: withoutPictures(form.items) };
  }

  #cook(items: Ingredient[]): void {
    Object.assign(this.form, cookedFrom(items, this.form));
  }
  readonly add = (items: readonly Ingredient[]) => this.#cook([...this.form.items, ...items]);
  readonly change = (place: number, item: Ingredient) =>
    this.#cook(this.form.items.with(place, item));
  readonly remove = (place: number) => this.#cook(this.form.items.toSpliced(place, 1));
  /** Sorting changes neither weight nor nutrition. */
  readonly sort = (items: Ingredient[]) => void (this.form.items = items);
}
