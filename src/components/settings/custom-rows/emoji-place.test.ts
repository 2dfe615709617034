/*
 * Checks the panel's place for a button 48 pixels high in windows of several sizes.
 */
import { expect, test } from 'vitest';
import { placePanel } from './emoji-place';

type Place = [top: number, left: number, height: number];
// In the second case the space below would start at 756, past the lowest place of 416, so the
// panel goes above: 700 − 420 − 8 = 272.
test.each<[where: string, button: [top: number, left: number], window: number[], place: Place]>([
  ['under its button', [100, 20], [390, 844], [156, 20, 420]],
  ['over it near the lower edge', [700, 20], [390, 844], [272, 20, 420]],
  ['on it in a window too low for either', [200, 20], [390, 500], [8, 20, 420]],
  ['inside the right edge', [100, 350], [390, 844], [156, 62, 420]],
  ['at the left edge of a narrow window', [100, 40], [330, 844], [156, 8, 420]],
  ['whole on a phone held sideways', [100, 20], [844, 390], [8, 20, 374]],
])('the panel lies %s', (_, [top, left], [width, height], place) => {
  const at = placePanel({ top, bottom: top + 48, left }, width!, height!);
  expect([at.top, at.left, at.height]).toEqual(place);
});
