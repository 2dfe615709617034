import type { Attachment } from 'svelte/attachments';
import { on } from 'svelte/events';

/** A mouse moves by some pixels during a click. Only a longer way is a drag. */
const STILL = 3;

/** A row that a mouse scrolls as a finger does: by dragging it, or with the wheel. */
export const dragScroll: Attachment<HTMLElement> = (row) => {
  let start: { x: number; left: number } | null = null;
  let isMoved = false;

  const stops = [
    on(row, 'mousedown', ({ button, pageX }) => {
      if (button) return;
      start = { x: pageX, left: row.scrollLeft };
      isMoved = false;
    }),
    on(window, 'mousemove', (event) => {
      if (!start) return;
      const way = event.pageX - start.x;
      isMoved ||= Math.abs(way) > STILL;
      if (!isMoved) return;
      event.preventDefault();
      row.scrollLeft = start.left - way;
    }),
    on(window, 'mouseup', () => (start = null)),
    // The click at the end of a drag must not open what lies under the pointer.
    on(
      row,
      'click',
      (event) => {
        if (!isMoved) return;
        isMoved = false;
        event.stopPropagation();
        event.preventDefault();
      },
      { capture: true },
    ),
    on(
      row,
      'wheel',
      (event) => {
        if (Math.abs(event.deltaY) <= Math.abs(event.deltaX)) return;
        const before = row.scrollLeft;
        row.scrollLeft += event.deltaY;
        // At its end, or without one, the wheel is the page's.
        if (row.scrollLeft !== before) event.preventDefault();
      },
      { passive: false },
    ),
  ];
  return () => stops.forEach((stop) => stop());
};
