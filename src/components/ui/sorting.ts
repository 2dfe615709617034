/** The place of a row in the window, in pixels. */
export type Box = Pick<DOMRectReadOnly, 'top' | 'bottom'>;

const USUAL_HEIGHT = 52;

/**
 * Returns the index that the dragged row would get. It is that of the row under the pointer, or the
 * first or last one if the pointer is above or below the list. Over the dragged row or a gap it
 * stays the same.
 */
export function rowUnder(boxes: readonly Box[], y: number, from: number, to: number): number {
  const last = boxes.length - 1;
  const under = boxes.findIndex((box, place) => place !== from && box.top <= y && y <= box.bottom);
  if (under >= 0) return under;
  if (from !== 0 && y < boxes[0]!.top) return 0;
  return from !== last && y > boxes[last]!.bottom ? last : to;
}

/** Returns how far a row moves to make room for the dragged one. */
export function wayOf(place: number, from: number, to: number, height: number): number {
  const by = height || USUAL_HEIGHT;
  if (from < place && place <= to) return -by;
  return to <= place && place < from ? by : 0;
}

const EDGE = 72;

/**
 * Returns by how many pixels to scroll in one frame, so that a row can be dragged to places outside
 * the screen.
 */
export function scrollStep(list: Box, view: Box, y: number): number {
  const over = Math.max(0, view.top + EDGE - y);
  const under = Math.max(0, y - view.bottom + EDGE);
  if (over && list.top < view.top) return -Math.ceil(Math.min(over, EDGE) / 6);
  return under && list.bottom > view.bottom ? Math.ceil(Math.min(under, EDGE) / 6) : 0;
}
