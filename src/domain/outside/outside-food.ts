import type { FoodDraft } from '../records';

/** A food as an outside service knows it, with what that service says of it besides. */
export interface OutsideFood extends FoodDraft {
  quantity?: number;
  /** 0 to 1: how much of the record is filled in. */
  completeness?: number | null;
  /** "a" to "e", or a word. */
  nutriscore?: string | null;
  /** 1 to 4: how processed it is. */
  nova?: number | null;
  /** Where it comes from: "en:france". */
  originTag?: string | null;
  /** Of FoodData Central: "Branded", "Foundation" and so on. */
  dataType?: string | null;
}
