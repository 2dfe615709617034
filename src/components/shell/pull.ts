/** How far a pull must come to refresh, and how far it can, in px. */
export const TRIGGER = 64;
const LIMIT = 88;
const DEAD_ZONE = 10;

/**
 * How far the screen is pulled down when a finger has moved by this much; null when the finger swipes or
 * scrolls.
 */
export function pulled(right: number, down: number): number | null {
  const sideways = Math.abs(right) > DEAD_ZONE && Math.abs(right) > Math.abs(down);
  if (sideways || down < -DEAD_ZONE) return null;
  return Math.min(LIMIT, Math.max(0, down - DEAD_ZONE) * 0.5);
}

/**
 * Pulling here does something else than refresh. `portalToBody` sets the last mark on overlays; screens may
 * set it on elements of their own.
 */
const ZONES = '.sidebar-panel, .bottom-dock, .ai-fab, .drag-handle, [data-no-pull-sync]';

export const isNoPullZone = (element: Element) => !!element.closest?.(ZONES);

/** A pull begins at the top of whatever scrolls under the finger. */
export function canPullFrom(touched: Element): boolean {
  if (isNoPullZone(touched)) return false;
  for (let one: Element | null = touched; one; one = one.parentElement) {
    const scrolls = /auto|scroll/.test(getComputedStyle(one).overflowY);
    if (scrolls && one.scrollHeight > one.clientHeight) return one.scrollTop <= 0;
  }
  return scrollY <= 0;
}
