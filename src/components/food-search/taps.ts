import type { Hit } from './finder.svelte';

/** What the screen around a search does when something that was found is tapped. */
export interface HitTaps {
  choose: (hit: Hit) => unknown;
  /** The hit whose whole record is being fetched. */
  readonly awaited?: unknown;
  /** A touch held, a right click, or the button at the end of a row that has no check. */
  openMenu?: (hit: Hit) => unknown;
  /** Shows what a meal is made of. */
  openParts?: (hit: Hit) => unknown;
  /** Whether the details of this hit are open beside the list. */
  isSeen?: (hit: Hit) => boolean;
  /** The checkbox of a row, where several can be chosen. */
  checkOf?: (hit: Hit) => Check | null;
  /**
   * Creates a record with the name that was searched without result. The name is empty when the list itself
   * is empty.
   */
  create?: (name: string) => unknown;
}

export interface Check {
  isOn: boolean;
  /** Missing where this one can't be chosen. */
  toggle?: () => void;
}
