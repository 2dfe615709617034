/** Where a row is drawn, in pixels of the window. */
export type Box = Pick<DOMRectReadOnly, 'top' | 'bottom'>;

const USUAL_HEIGHT = 52;

/**
 * The row over which the dragged one would land: the first under the pointer, or the outermost when
 * the pointer has left the list there. Over the dragged row, or a gap, it stays what it was.
 */
export function rowUnder(boxes: readonly Box[], y: number, from: number, to: number): number {
  const last = boxes.length - 1;
  const under = boxes.findIndex((box, place) => place !== from && box.top <= y && y <= box.bottom);
  if (under >= 0) return under;
  if (from !== 0 && y < boxes[0]!.top) return 0;
  return from !== last && y > boxes[last]!.bottom ? last : to;
}

/** How far a row makes way for the dragged one. */
export function wayOf(place: number, from: number, to: number, height: number): number {
  const by = height || USUAL_HEIGHT;
  if (from < place && place <= to) return -by;
  return to <= place && place < from ? by : 0;
}

const EDGE = 72;

/** Pixels to scroll by in one frame, so that a row gets to places that can't be seen yet. */
export function scrollStep(list: Box, view: Box, y: number): number {
  const over = Math.max(0, view.top + EDGE - y);
  const under = Math.max(0, y - view.bottom + EDGE);
  if (over && list.top < view.top) return -Math.ceil(Math.min(over, EDGE) / 6);
  return under && list.bottom > view.bottom ? Math.ceil(Math.min(under, EDGE) / 6) : 0;
}
