const DOUBLE_TAP = 350;
const TAPPABLE =
  'button, a, input, select, textarea, summary, label, [role="button"], [role="option"]';

interface Tap {
  thing: Element;
  place: DOMRect;
  at: number;
}

/**
 * Ignores the second tap of a double tap if something else is at that place by then, because it was
 * meant for what the first one hit. A quick tap at another place counts.
 */
export function guardDoubleTaps(): void {
  let first: Tap | undefined;

  /** Whether this is the second tap of a double tap, and hits something else than the first one. */
  function isAstray(event: MouseEvent) {
    const isTouch = (event as PointerEvent).pointerType === 'touch';
    const isSecond =
      event.detail > 1 || (isTouch && !!first && event.timeStamp - first.at < DOUBLE_TAP);
    if (!first || !isSecond || first.thing.contains(event.target as Element)) return false;
    const { left, right, top, bottom } = first.place;
    const { clientX: x, clientY: y } = event;
    return x >= left && x <= right && y >= top && y <= bottom;
  }

  function onclick(event: MouseEvent) {
    // `detail` is 0 for clicks by the keyboard and for those that a label passes on to its control.
    if (!event.detail) return;
    if (isAstray(event)) {
      event.preventDefault();
      event.stopImmediatePropagation();
      return;
    }
    const thing = (event.target as Element).closest(TAPPABLE);
    first = thing
      ? { thing, place: thing.getBoundingClientRect(), at: event.timeStamp }
      : undefined;
  }
  addEventListener('click', onclick, { capture: true });

  /** A new screen may have put the focus into its search field. The second tap must not take it away. */
  const onmousedown = (event: MouseEvent) => isAstray(event) && event.preventDefault();
  addEventListener('mousedown', onmousedown, { capture: true });
}
