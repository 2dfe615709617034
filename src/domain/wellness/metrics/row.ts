import type { ReadingSource } from '../../readings';
import type { TextKey } from '../../text-key';

/** How a value becomes text; `metric-value.ts` has the rules. */
export type ValueRule = NumberRule | WordRule;
export type NumberRule =
  'whole' | 'grouped' | 'decimal' | 'distance' | 'energy' | 'temperature' | 'weight';
/** These need the words of a language. */
export type WordRule = 'hours' | 'sleep' | 'afib';

/** What is said of a metric; its id is the name that it is stored under. */
export interface MetricRow {
  label: TextKey;
  /** Missing where there is none, or where the person's settings tell it. */
  unit?: string;
  icon: string;
  /** Without one the value is a whole number. */
  fmt?: ValueRule;
  /** The name on a small button, where the label is too long. */
  chip?: TextKey;
  /** The makers whose watches or scales measure it, where not all of its group do. */
  sources?: readonly ReadingSource[];
  /** It has no card of its own, since another metric's card shows its value. */
  hideTile?: boolean;
  hideIfEmpty?: boolean;
  /** What it means, on a tooltip. */
  desc: TextKey;
}
