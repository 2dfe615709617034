const WIDTH = 320;
const HEIGHT = 420;
const GAP = 8;

/**
 * Places the panel below its button, or above it if there is no room below, and always inside the
 * window.
 */
export function placePanel(
  button: Pick<DOMRectReadOnly, 'top' | 'bottom' | 'left'>,
  width: number,
  windowHeight: number,
): { top: number; left: number; height: number } {
  const height = Math.min(HEIGHT, windowHeight - 2 * GAP);
  const lowest = windowHeight - height - GAP;
  const under = button.bottom + GAP;
  const over = button.top - height - GAP;
  return {
    top: Math.max(GAP, under > lowest ? Math.min(over, lowest) : under),
    left: Math.max(GAP, Math.min(button.left, width - WIDTH - GAP)),
    height,
  };
}
