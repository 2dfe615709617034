import type { Hit } from './finder.svelte';

/** What taps on a search result do. Each screen with a search has its own. */
export interface HitTaps {
  choose: (hit: Hit) => unknown;
  /** The hit whose whole record is being loaded. */
  readonly awaited?: unknown;
  /** Called for a long press, a right click, or the button at the end of a row without a checkbox. */
  openMenu?: (hit: Hit) => unknown;
  /** Shows the ingredients of a meal. */
  openParts?: (hit: Hit) => unknown;
  /** Whether the details of this hit are open beside the list. */
  isSeen?: (hit: Hit) => boolean;
  /** Returns the checkbox of a row, if several can be chosen. */
  checkOf?: (hit: Hit) => RowCheckbox | null;
  /**
   * Creates a record with the name that was searched without a result. The name is empty if the
   * list itself is empty.
   */
  create?: (name: string) => unknown;
}

export interface RowCheckbox {
  isOn: boolean;
  /** Undefined if this one can't be chosen. */
  toggle?: () => void;
}
