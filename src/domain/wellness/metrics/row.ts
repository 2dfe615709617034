import type { ReadingSource } from '../../readings';

/** How a value becomes text; `metric-value.ts` has the rules. */
export type ValueRule =
  | 'whole'
  | 'grouped'
  | 'decimal'
  | 'hours'
  | 'sleep'
  | 'distance'
  | 'energy'
  | 'temperature'
  | 'weight'
  | 'afib';

/** What is said of a metric; its id is the name that it is stored under. */
export interface MetricRow {
  label: string;
  /** Missing where there is none, or where the person's settings tell it. */
  unit?: string;
  icon: string;
  /** Without one the value is a whole number. */
  fmt?: ValueRule;
  /** The name on a small button, where the label is too long. */
  chip?: string;
  /** Whose readings make it worth a card, where they are not the usual ones of its group. */
  sources?: readonly ReadingSource[];
  /** It has no card of its own: another one says it, too. */
  hideTile?: boolean;
  hideIfEmpty?: boolean;
  desc: string;
}
