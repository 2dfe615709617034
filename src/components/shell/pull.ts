/** How far a pull must come to refresh, and how far it can, in px. */
export const TRIGGER = 64;
const LIMIT = 88;
const DEAD_ZONE = 10;

/** How far a finger's way pulls the screen down; null when it is no pull but a swipe or a scroll. */
export function pulled(right: number, down: number): number | null {
  const sideways = Math.abs(right) > DEAD_ZONE && Math.abs(right) > Math.abs(down);
  if (sideways || down < -DEAD_ZONE) return null;
  return Math.min(LIMIT, Math.max(0, down - DEAD_ZONE) * 0.5);
}

/**
 * Where a pull means something else. Whatever is lifted out of its screen has the last mark, and
 * screens set it on places of their own.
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
