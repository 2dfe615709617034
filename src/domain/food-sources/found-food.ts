import type { FoodDraft } from '../records';

/** A food from an outside source, with what the source says about it in addition. */
export interface FoundFood extends FoodDraft {
  quantity?: number;
  /** How much of the record is filled in, from 0 to 1. */
  completeness?: number | null;
  /** From "a" to "e", or another word. */
  nutriscore?: string | null;
  /** How processed it is, from 1 to 4. */
  nova?: number | null;
  /** The country of origin, such as "en:france". */
  originTag?: string | null;
  /** The type in FoodData Central, such as "Branded" or "Foundation". */
  dataType?: string | null;
}
