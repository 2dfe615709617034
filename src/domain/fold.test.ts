/*
 * Checks how a fold is read, from a phone's features or from the parts of a browser window, and
 * how a list and two columns are placed around it. Both readers return the same kind of posture,
 * so the list test can take its fold from window segments.
 */
import { expect, test } from 'vitest';
import { foldFromNativeState, foldFromSegments, pagesBesideFold, placeAroundFold } from './fold';

const feature = {
  state: 'flat',
  separating: false,
  orientation: 'vertical',
  left: 600.4,
  right: 620,
  top: 0,
  bottom: 800,
};
const box = (x: number, y: number, width: number, height: number) => ({ x, y, width, height });

// A feature that separates the screen wins over an earlier flat one.
test.each([
  ['no fold', [], null],
  ['flat', [feature], { posture: 'flat', start: 600, end: 620, separating: false }],
  [
    'the half opened one of two',
    [
      feature,
      { ...feature, state: 'half_opened', orientation: 'horizontal', top: 390, bottom: 410 },
    ],
    { posture: 'tabletop', start: 390, end: 410, vertical: false },
  ],
  ['halves apart', [{ ...feature, separating: true }], { posture: 'book', vertical: true }],
  ['edges the wrong way round', [{ ...feature, right: 500 }], null],
])('a phone that reports %s', (_, features, posture) => {
  const read = foldFromNativeState({ features });
  if (posture) expect(read).toMatchObject(posture);
  else expect(read).toBeNull();
});

test.each([
  [[box(0, 0, 600, 800), box(620, 0, 600, 800)], { posture: 'book', start: 600, end: 620 }],
  [[box(0, 0, 800, 410), box(0, 430, 800, 410)], { posture: 'tabletop', start: 410, end: 430 }],
])('a browser whose window has two parts', (segments, posture) => {
  expect(foldFromSegments(segments)).toMatchObject(posture);
  // Exactly two parts make a fold; three or one give null.
  expect(foldFromSegments([...segments, box(0, 900, 10, 10)])).toBeNull();
  expect(foldFromSegments(segments.slice(1))).toBeNull();
});

test('a list stays on one side of a foldable phone’s hinge', () => {
  const fold = foldFromSegments([box(0, 0, 800, 410), box(0, 430, 800, 410)]);
  const place = (anchorTop: number, anchorBottom: number) =>
    placeAroundFold({ anchorTop, anchorBottom, viewportHeight: 800, fold });
  // Below the field, 304 to 410 leaves 106 px, which is under 200, and above it 8 to 256 leaves
  // 248, so the list goes up.
  expect(place(260, 300)).toEqual({ top: 8, maxHeight: 248, above: true });
  expect(place(500, 540)).toEqual({ top: 544, maxHeight: 248, above: false });
  // Only 1 px is left before the hinge at 410, so the list takes 320 of the 368 px above and
  // starts at 376 - 320 = 56.
  expect(place(380, 405)).toEqual({ top: 56, maxHeight: 320, above: true });
});

// Over a crease the gap of 12 is centred on the fold: 388 - 12 / 2 = 382. With the fold at 280 the
// left page has 268 px, under the least width of 280.
test.each([
  ['leave a wide hinge free', [420, 450, 840], { left: 408, gap: 30 }],
  ['keep apart over a crease', [400, 400, 800], { left: 382, gap: 12 }],
  ['are one where a page is narrow', [280, 280, 800], null],
])('two columns on a book %s', (_, [start, end, width], pages) => {
  const fold = { posture: 'book', start, end, separating: true, vertical: true } as const;
  expect(pagesBesideFold(fold as never, { left: 12, right: width! - 12 })).toEqual(pages);
});
