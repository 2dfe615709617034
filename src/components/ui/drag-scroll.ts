import type { Attachment } from 'svelte/attachments';
import { on } from 'svelte/events';

/** So far a hand shakes while it clicks. */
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
    // Who dragged the row meant none of what is in it.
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
        event.preventDefault();
        row.scrollLeft += event.deltaY;
      },
      { passive: false },
    ),
  ];
  return () => stops.forEach((stop) => stop());
};
