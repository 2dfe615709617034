/*
 * Checks the place and height of a panel with plain numbers, so no page has to be drawn. The tests
 * share one panel and change its button, its window, its edge or the fold.
 */
import { expect, test } from 'vitest';
import { foldFromSegments } from '@/domain/fold';
import { placePanel } from './panel-place';

const panel = { width: 320, height: 420, gap: 8, edge: 'left', fold: null } as const;
const buttonAt = (top: number, left: number) => ({
  top,
  bottom: top + 48,
  left,
  right: left + 56,
});

type Place = [top: number, left: number, height: number];
// For a button at 100, the panel starts at 100 + 48 + 8 = 156. At 700 it would end below the
// margin, so it goes above: 700 - 8 - 420 = 272. Held sideways, the window leaves only 390 - 2 * 8
// = 374 pixels of height.
test.each<[where: string, button: [top: number, left: number], window: number[], place: Place]>([
  ['under its button', [100, 20], [390, 844], [156, 20, 420]],
  ['over it near the lower edge', [700, 20], [390, 844], [272, 20, 420]],
  ['on it in a window too low for either', [200, 20], [390, 500], [8, 20, 420]],
  ['inside the right edge', [100, 350], [390, 844], [156, 62, 420]],
  ['at the left edge of a narrow window', [100, 40], [330, 844], [156, 8, 420]],
  ['whole on a phone held sideways', [100, 20], [844, 390], [8, 20, 374]],
])('a panel lies %s', (_, [top, left], [width, height], place) => {
  const window = { width: width!, height: height! };
  const at = placePanel({ ...panel, button: buttonAt(top, left), window });
  expect([at.top, at.left, at.height]).toEqual(place);
});

test('a panel may end where its button ends', () => {
  const window = { width: 390, height: 844 };
  // The button ends at 310 + 56 = 366, and a panel 320 wide that ends there starts at 46.
  const at = placePanel({ ...panel, edge: 'right', button: buttonAt(100, 310), window });
  expect(at.left).toBe(46);
});

const box = (x: number, y: number, width: number, height: number) => ({ x, y, width, height });
// The hinge lies between the two boxes. The left half ends at 390, so a panel 320 wide is moved
// from 300 back to 70.
test.each<[half: string, segments: DOMRectReadOnly[] | object[], button: number[], place: Place]>([
  ['upper', [box(0, 0, 800, 440), box(0, 460, 800, 440)], [300, 20], [8, 20, 420]],
  ['lower', [box(0, 0, 800, 440), box(0, 460, 800, 440)], [500, 20], [460, 20, 420]],
  ['left', [box(0, 0, 390, 900), box(410, 0, 390, 900)], [100, 300], [156, 70, 420]],
  ['right', [box(0, 0, 390, 900), box(410, 0, 390, 900)], [100, 415], [156, 415, 420]],
])('a panel stays on the %s half of a foldable phone', (_, segments, [top, left], place) => {
  const fold = foldFromSegments(segments as DOMRectReadOnly[]);
  const window = { width: 800, height: 900 };
  const at = placePanel({ ...panel, button: buttonAt(top!, left!), window, fold });
  expect([at.top, at.left, at.height]).toEqual(place);
});
