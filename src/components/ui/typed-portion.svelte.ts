import { isSmallUnit, portionFor, portionOf, portionText } from '@/domain/amount';
import { readNumber } from '@/domain/arithmetic';
import type { AltUnit, FoodDraft } from '@/domain/records';
import { altUnitGrams, parseAltUnits } from '@/domain/units';

type Kept = Pick<FoodDraft, 'portion' | 'unit' | 'alt_units'>;

/** The portion of a food and its unit while they are typed. */
export abstract class TypedPortion {
  portion = $state('');
  unit = $state('');
  /** The number that the app has filled in. */
  #filled = '';
  /** The number that stood there when a unit was chosen last. */
  #measured = '';
  #hasChosenUnit = false;

  constructor(record: Kept) {
    this.fill(portionText(portionOf(record)), record.unit || 'g');
  }

  /** The entry or food that is measured, and the food in the catalogue if it is another record. */
  protected abstract readonly records: readonly Kept[];

  /** The food's own units, such as its slices. */
  get ownUnits(): AltUnit[] {
    const units = this.records.flatMap(({ alt_units }) => parseAltUnits(alt_units) ?? []);
    return units.filter(
      ({ abbr }, place) =>
        altUnitGrams(units, abbr) && units.findIndex((one) => one.abbr === abbr) === place,
    );
  }

  fill(portion: string, unit = this.unit): void {
    this.portion = this.#filled = portion;
    this.unit = unit;
  }

  /** Whether the number isn't the one that the app has filled in. */
  get isTyped(): boolean {
    return this.portion !== this.#filled;
  }

  chooseUnit(unit: string): void {
    if (unit === this.unit) return;
    // People type 2 and then choose "tbsp". But if they have chosen grams, 60 of them aren't 60 slices.
    const isWeight = this.#hasChosenUnit && isSmallUnit(this.unit) && !isSmallUnit(unit);
    const isTyped = !isWeight && this.isTyped && readNumber(this.portion) > 0;
    this.#hasChosenUnit = true;
    // 250 and then "g" are 250 g, also of a food that is kept as 100 g.
    const isNew = isTyped && this.portion !== this.#measured;
    const portion = isNew ? null : portionFor(unit, isTyped, ...this.records);
    if (portion === null) this.unit = unit;
    else this.fill(portion, unit);
    this.#measured = this.portion;
  }
}
