const DOUBLE_TAP = 350;
const TAPPABLE =
  'button, a, input, select, textarea, summary, label, [role="button"], [role="option"]';

interface Tap {
  thing: Element;
  place: DOMRect;
  at: number;
  /** Which of several quick taps in one place this is, beginning with 1. */
  count: number;
}

/**
 * Ignores the second tap of a double tap if something else is at that place by then, because it was
 * meant for what the first one hit. A quick tap at another place counts, and so does a third one:
 * somebody who taps that often wants to remove several things.
 */
export function guardDoubleTaps(): void {
  let last: Tap | undefined;

  function isAtLastPlace({ clientX: x, clientY: y }: MouseEvent) {
    if (!last) return false;
    const { left, right, top, bottom } = last.place;
    return x >= left && x <= right && y >= top && y <= bottom;
  }
  function countOf(event: MouseEvent) {
    // Not every browser counts the taps of a finger.
    if ((event as PointerEvent).pointerType !== 'touch') return event.detail;
    const isQuick = !!last && event.timeStamp - last.at < DOUBLE_TAP;
    return isQuick && isAtLastPlace(event) ? last!.count + 1 : 1;
  }
  /** Whether this is the second tap of a double tap, and hits something else than the first one. */
  const isAstray = (event: MouseEvent) =>
    countOf(event) === 2 && isAtLastPlace(event) && !last!.thing.contains(event.target as Element);

  function onclick(event: MouseEvent) {
    // `detail` is 0 for clicks by the keyboard and for those that a label passes on to its control.
    if (!event.detail) return;
    if (isAstray(event)) {
      event.preventDefault();
      event.stopImmediatePropagation();
    }
    const thing = (event.target as Element).closest(TAPPABLE);
    last = thing
      ? {
          thing,
          place: thing.getBoundingClientRect(),
          at: event.timeStamp,
          count: countOf(event),
        }
      : undefined;
  }
  addEventListener('click', onclick, { capture: true });

  /** A new screen may have put the focus into its search field. The second tap must not take it away. */
  const onmousedown = (event: MouseEvent) => isAstray(event) && event.preventDefault();
  addEventListener('mousedown', onmousedown, { capture: true });
}
