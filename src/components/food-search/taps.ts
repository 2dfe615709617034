import type { Hit } from './finder.svelte';

/** What the screen around a search does when something that was found is tapped. */
export interface HitTaps {
  choose: (hit: Hit) => unknown;
  /** The one whose whole record is on its way. */
  readonly awaited?: unknown;
  /** A touch held, a right click, or the button at the end of a row that has no check. */
  openMenu?: (hit: Hit) => unknown;
  /** Shows what a meal is made of. */
  openParts?: (hit: Hit) => unknown;
  /** The one whose details stand beside the list. */
  isSeen?: (hit: Hit) => boolean;
  /** Stands before a row where several may be chosen. */
  checkOf?: (hit: Hit) => Check | null;
  /** Makes what was searched in vain; the first one of an empty list has no name yet. */
  create?: (name: string) => unknown;
}

export interface Check {
  isOn: boolean;
  /** Missing where this one can't be chosen. */
  toggle?: () => void;
}
