/*
 * Checks the arithmetic of dragging a row: where it lands, how the others make room and when the
 * screen scrolls. Plain numbers stand in for measured rows.
 */
import { expect, test } from 'vitest';
import { rowUnder, scrollStep, wayOf } from './sorting';

const boxes = [0, 50, 100, 150].map((top) => ({ top, bottom: top + 50 }));

// At 100 the pointer touches both the second and the third row, and the first match counts, so the
// result is 1.
test.each<[what: string, y: number, from: number, to: number, lands: number]>([
  ['another row', 120, 0, 0, 2],
  ['its own row', 20, 0, 2, 2],
  ['the place below the last, after one quick move', 400, 0, 0, 3],
  ['the place above the first', -30, 2, 2, 0],
  ['the place below the last, being the last', 400, 3, 3, 3],
  ['a line between two rows', 100, 3, 3, 1],
])('over %s', (_, y, from, to, lands) => {
  expect(rowUnder(boxes, y, from, to)).toBe(lands);
});

// In the last case the height is 0, so the usual 52 pixels are used.
test.each<[from: number, to: number, height: number, ways: number[]]>([
  [0, 2, 60, [0, -60, -60, 0]],
  [3, 1, 60, [0, 60, 60, 0]],
  [1, 1, 60, [0, 0, 0, 0]],
  [0, 1, 0, [0, -52, 0, 0]],
])('when a row moves from %i to %i, the other rows make room', (from, to, height, ways) => {
  expect(boxes.map((_, place) => wayOf(place, from, to, height))).toEqual(ways);
});

test('while a row is dragged near an edge, the screen scrolls as far as the list goes', () => {
  const view = { top: 100, bottom: 700 };
  const long = { top: -500, bottom: 2000 };
  const steps = (list: typeof view) => [110, 400, 690].map((y) => scrollStep(list, view, y));
  expect(steps(long).map(Math.sign)).toEqual([-1, 0, 1]);
  // This list ends where the view ends, so there is nothing to scroll to even near an edge.
  expect(steps(view)).toEqual([0, 0, 0]);
});
