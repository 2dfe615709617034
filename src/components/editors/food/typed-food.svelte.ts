import { isSmallUnit } from '@/domain/amount';
import { readNumber } from '@/domain/arithmetic';
import { fieldText, scaleValues, typeNutrient, type FoodForm } from '@/domain/food-form';

const hasValues = ({ values }: FoodForm) => Object.values(values).some(Boolean);

/** The content of the food editor's fields, and how they depend on each other. */
export class TypedFood {
  form = $state() as FoodForm;
  /** Whether a new serving size changes the nutrition in proportion. */
  linked = $state(false);

  /** The serving size that the values belong to. The field itself may be empty or half typed. */
  #portion = $state(100);
  /** The serving size when the cursor last left its field. */
  #settled = 100;
  /** The values from which those of each serving size are computed, so that nothing is rounded twice. */
  #base = { portion: 100, values: {} as FoodForm['values'] };

  constructor(form: FoodForm) {
    this.fill(form);
  }

  fill({ linked, ...form }: FoodForm & { linked?: boolean }): void {
    this.form = form;
    this.#portion = this.#settled = readNumber(form.portion);
    this.linked = linked ?? hasValues(form);
    this.#takeBase();
  }

  /** The form with the last valid serving size. */
  get whole(): FoodForm {
    return { ...$state.snapshot(this.form), portion: fieldText(this.#portion) };
  }

  /** The form as it is stored in a draft. */
  get forDraft(): FoodForm & { linked?: boolean } {
    return { ...this.whole, linked: this.linked };
  }

  /** Takes over only what differs between `before` and `next`, so that what was typed meanwhile stays. */
  lay(next: FoodForm, before: FoodForm): void {
    const wasEmpty = !hasValues(this.form);
    const changes = Object.entries(next).filter(
      ([field, value]) => value !== before[field as keyof FoodForm],
    );
    Object.assign(this.form, Object.fromEntries(changes));
    if (next.portion !== before.portion) this.#portion = this.#settled = readNumber(next.portion);
    if (wasEmpty) this.linked = hasValues(this.form);
    this.#takeBase();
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
    this.form.portion = fieldText(this.#portion);
  }

  /**
   * Nobody means 100 pieces or 100 cups. So a serving size that the app has filled in changes with
   * the unit, unless the values belong to it.
   */
  chooseUnit(unit: string): void {
    const [before, after] = [this.form.unit, unit].map((one) => (isSmallUnit(one) ? '100' : '1'));
    this.form.unit = unit;
    const isKept = this.linked && hasValues(this.form);
    if (isKept || before === after || this.#portion !== Number(before)) return;
    this.typePortion(after!);
    this.settlePortion();
  }

  typeNutrient(id: string, text: string): void {
    Object.assign(this.form, typeNutrient(this.form, id, text));
    this.#takeBase();
  }
  /** Replaces a calculation by its result, and removes anything that isn't a number. */
  settleNutrient(id: string): void {
    const text = this.form.values[id] ?? '';
    const number = readNumber(text);
    if (text !== String(number)) this.form.values[id] = fieldText(number);
  }

  toggleLink(): void {
    this.linked = !this.linked;
    this.#takeBase();
  }

  #takeBase(): void {
    this.#base = { portion: this.#portion, values: $state.snapshot(this.form.values) };
  }
}
