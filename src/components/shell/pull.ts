/**
 * In pixels. The screen refreshes if it is pulled down this far, and can't be pulled further than
 * `LIMIT`.
 */
export const REFRESH_DISTANCE = 64;
const LIMIT = 88;
const DEAD_ZONE = 10;

/**
 * Returns how far the screen is pulled down if a finger has moved by this much. Returns null if the
 * person swipes or scrolls instead.
 */
export function distancePulled(right: number, down: number): number | null {
  const sideways = Math.abs(right) > DEAD_ZONE && Math.abs(right) > Math.abs(down);
  if (sideways || down < -DEAD_ZONE) return null;
  return Math.min(LIMIT, Math.max(0, down - DEAD_ZONE) * 0.5);
}

/**
 * Elements on which pulling down has another meaning than to refresh. `portalToBody` marks overlays
 * with the attribute, and screens can set it on their own elements.
 */
const ZONES = '.sidebar-panel, .bottom-dock, .ai-fab, .drag-handle, [data-no-pull-sync]';

export const isNoPullZone = (element: Element) => !!element.closest?.(ZONES);

/** Whether a pull can begin on this element. What scrolls under the finger has to be at its top. */
export function canPullFrom(touched: Element): boolean {
  if (isNoPullZone(touched)) return false;
  for (let one: Element | null = touched; one; one = one.parentElement) {
    const scrolls = /auto|scroll/.test(getComputedStyle(one).overflowY);
    if (scrolls && one.scrollHeight > one.clientHeight) return one.scrollTop <= 0;
  }
  return scrollY <= 0;
}
