import { readNumber } from '@/domain/arithmetic';
import { numberText, scaleValues, typeNutrient, type FoodForm } from '@/domain/food-form';

/** What stands in the fields of the food editor, and how they move together. */
export class TypedFood {
  form = $state() as FoodForm;
  /** A new serving size takes the nutrition with it. */
  linked = $state(false);

  /** What the values are for. The field itself may be empty, or half typed. */
  #portion = $state(100);
  /** What it was when the cursor last left the field. */
  #settled = 100;
  /** Every serving size is worked out from here, so nothing is rounded twice. */
  #base = { portion: 100, values: {} as FoodForm['values'] };

  constructor(form: FoodForm) {
    this.fill(form);
  }

  fill({ linked, ...form }: FoodForm & { linked?: boolean }): void {
    this.form = form;
    this.#portion = this.#settled = readNumber(form.portion);
    this.linked = linked ?? Object.values(form.values).some(Boolean);
    this.#takeBase();
  }

  /** What the form says, whatever is half typed. */
  get whole(): FoodForm {
    return { ...$state.snapshot(this.form), portion: numberText(this.#portion) };
  }

  /** The same, to be filled in again later. */
  get kept(): FoodForm & { linked?: boolean } {
    return { ...this.whole, linked: this.linked };
  }

  typePortion(text: string): void {
    this.form.portion = text;
    const typed = readNumber(text);
    this.#portion = typed > 0 ? typed : this.#settled;
    const { portion, values } = this.#base;
    if (this.linked) Object.assign(this.form.values, scaleValues(values, portion, this.#portion));
  }
  settlePortion(): void {
    this.#settled = this.#portion;
    this.form.portion = numberText(this.#portion);
  }

  typeNutrient(id: string, text: string): void {
    Object.assign(this.form, typeNutrient(this.form, id, text));
    this.#takeBase();
  }
  /** A calculation gives way to its result, and what is no number to nothing. */
  settleNutrient(id: string): void {
    const text = this.form.values[id] ?? '';
    const number = readNumber(text);
    if (text !== String(number)) this.form.values[id] = numberText(number);
  }

  toggleLink(): void {
    this.linked = !this.linked;
    this.#takeBase();
  }

  #takeBase(): void {
    this.#base = { portion: this.#portion, values: $state.snapshot(this.form.values) };
  }
}
