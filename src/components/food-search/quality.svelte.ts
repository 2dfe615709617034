import type { TextKey } from '@/i18n';
import type { Found } from './tabs';

export interface Grade {
  key: string;
  label: TextKey;
  hint: TextKey;
  colour: string;
}
/** How a source grades the quality of its records. */
export interface Quality {
  title: TextKey;
  /** Tells people who use a screen reader what the filter's button does. */
  action: TextKey;
  grades: readonly Grade[];
  /** Returns the key of an item's grade. Items whose grade isn't in the list are always shown. */
  gradeOf: (item: Found) => string;
}

/** The grades that are shown. */
export class QualityFilter {
  #hidden = $state.raw<readonly string[]>([]);
  readonly isActive = $derived(this.#hidden.length > 0);

  constructor(readonly quality: Quality) {}

  readonly shows = (grade: string) => !this.#hidden.includes(grade);
  readonly passes = (item: Found) => this.shows(this.quality.gradeOf(item));

  /** Shows or hides a grade. The last one can't be hidden. */
  toggle(grade: string) {
    const others = this.#hidden.filter((one) => one !== grade);
    const hidden = this.shows(grade) ? [...others, grade] : others;
    if (hidden.length < this.quality.grades.length) this.#hidden = hidden;
  }
  reset() {
    this.#hidden = [];
  }
}

const GOOD = 'var(--success-strong)';
const FAIR = 'var(--warning)';
const POOR = 'var(--text-3)';

type GradeName<Key = TextKey> = Key extends `foods.tier.${infer Name}_hint` ? Name : never;
const grade = (key: string, name: GradeName, colour: string): Grade => ({
  key,
  label: `foods.tier.${name}`,
  hint: `foods.tier.${name}_hint`,
  colour,
});

/** The grades depend on how much of a record is filled in. */
export const OFF_QUALITY: Quality = {
  title: 'foods.tier.off_data_quality',
  action: 'foods.tier.filter_off',
  grades: [
    grade('hi', 'off_high', GOOD),
    grade('mid', 'off_medium', FAIR),
    grade('lo', 'off_low', POOR),
    grade('unknown', 'off_unknown', 'var(--edge)'),
  ],
  gradeOf({ completeness }) {
    if (typeof completeness !== 'number') return 'unknown';
    return completeness >= 0.7 ? 'hi' : completeness >= 0.4 ? 'mid' : 'lo';
  },
};

export const USDA_QUALITY: Quality = {
  title: 'foods.tier.usda_data_type',
  action: 'foods.tier.filter_usda',
  grades: [
    grade('Foundation', 'usda_foundation', GOOD),
    grade('SR Legacy', 'usda_sr_legacy', GOOD),
    grade('Survey (FNDDS)', 'usda_survey', FAIR),
    grade('Branded', 'usda_branded', POOR),
    grade('Experimental', 'usda_experimental', POOR),
  ],
  gradeOf: ({ dataType }) => dataType ?? 'unknown',
};
export const gradeIn = ({ grades, gradeOf }: Quality, item: Found) =>
  grades.find(({ key }) => key === gradeOf(item));
export const gradeColour = (quality: Quality, item: Found) =>
  gradeIn(quality, item)?.colour ?? POOR;
