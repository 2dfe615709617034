import type { Attachment } from 'svelte/attachments';
import { on } from 'svelte/events';

/** In pixels. The mouse may move this far during a click. Only a longer movement is a drag. */
const STILL = 3;

/** Lets a mouse scroll a row of elements, by dragging it or with the wheel. */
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
    // The click at the end of a drag must not open the element under the pointer.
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
        // If the row can't scroll any further, the wheel scrolls the page.
        if (row.scrollLeft !== before) event.preventDefault();
      },
      { passive: false },
    ),
  ];
  return () => stops.forEach((stop) => stop());
};
