import type { ReadingSource } from '../../readings';
import type { TextKey } from '../../text-key';

/** The format of a value. `metric-value.ts` has the rules. */
export type ValueRule = NumberRule | WordRule;
export type NumberRule =
  'whole' | 'grouped' | 'decimal' | 'distance' | 'energy' | 'temperature' | 'weight';
/** Formats that need words in the person's language. */
export type WordRule = 'hours' | 'sleep' | 'afib';

/** A maker of watches or scales, or the phone itself. */
export type MetricSource = ReadingSource | 'phone';

/** The description of a metric. Its id is the name under which it is stored. */
export interface MetricRow {
  label: TextKey;
  /** Missing if there is none, or if it depends on the person's settings. */
  unit?: string;
  icon: string;
  /** If it is missing, the value is shown as a whole number. */
  fmt?: ValueRule;
  /** A shorter name for small buttons. */
  chip?: TextKey;
  /** What can deliver it. If it is missing, all sources of its group can. */
  sources?: readonly MetricSource[];
  /** Whether it has no card of its own, because another metric's card shows its value. */
  hideTile?: boolean;
  hideIfEmpty?: boolean;
  /** The explanation in the tooltip. */
  desc: TextKey;
}
