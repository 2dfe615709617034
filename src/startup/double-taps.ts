const SECOND_TAP = 350;
const THINGS =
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

  function onclick(event: MouseEvent) {
    // `detail` is 0 for clicks by the keyboard and for those that a label passes on to its control.
    if (!event.detail) return;
    const thing = (event.target as Element).closest(THINGS);
    const isTouch = (event as PointerEvent).pointerType === 'touch';
    const isSecond =
      event.detail > 1 || (isTouch && !!first && event.timeStamp - first.at < SECOND_TAP);
    if (first && isSecond && thing !== first.thing && thing && !first.thing.contains(thing)) {
      const { left, right, top, bottom } = first.place;
      const { clientX: x, clientY: y } = event;
      if (x >= left && x <= right && y >= top && y <= bottom) {
        event.preventDefault();
        event.stopImmediatePropagation();
        return;
      }
    }
    first = thing
      ? { thing, place: thing.getBoundingClientRect(), at: event.timeStamp }
      : undefined;
  }
  addEventListener('click', onclick, { capture: true });
}
