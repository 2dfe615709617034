/*
 * Checks how a wanted position is clamped to the window, and where the panel then opens beside the
 * face.
 */
import { expect, test } from 'vitest';
import { insideWindow, placeChat } from './place';

test.each([
  ['where it was put', { x: 100, y: 200 }, [390, 844], { x: 100, y: 200 }],
  ['beyond the edges', { x: 900, y: -5 }, [390, 844], { x: 326, y: 8 }],
  ['no room for it', { x: 10, y: 10 }, [390, 71], null],
])('the face stands %s', (_, wanted, [width, height], place) => {
  expect(insideWindow(wanted, { width: width!, height: height! })).toEqual(place);
});

// With no face, 1440 by 900 gives x 1360 and y 744, so left is 1360 + 60 - 420 and top 744 - 16 -
// 640.
test.each([
  ['in the usual corner', null, [1440, 900], { left: 1000, top: 88, height: 640 }],
  ['with less room above', null, [1280, 800], { left: 840, top: 16, height: 640 }],
  ['at the top left', { x: 40, y: 20 }, [1440, 900], { left: 40, top: 96, height: 640 }],
  ['in a low window', { x: 8, y: 300 }, [800, 390], { left: 16, top: 16, height: 312 }],
])('the panel opens beside a face %s', (_, face, [width, height], place) => {
  expect(placeChat(face, { width: width!, height: height! })).toEqual(place);
});
