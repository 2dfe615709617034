/*
 * Checks the crop square on a 400 by 300 view of an 800 by 600 picture, so a shown pixel stands
 * for two pixels of the original.
 */
import { expect, it } from 'vitest';
import { cutOf, firstBox, moveBox, resizeBox, scaleBox } from './crop-box';

const shown = { width: 400, height: 300 };
const natural = { width: 800, height: 600 };
const box = { x: 80, y: 30, size: 240 };

it('starts in the middle and cuts that part of the picture itself', () => {
  expect(firstBox(shown)).toEqual(box);
  expect(cutOf(box, shown, natural, null)).toEqual({
    x: 160,
    y: 60,
    width: 480,
    height: 480,
    side: 480,
  });
  expect(cutOf(box, shown, natural, 512).side).toBe(512);
});

it('stays on the picture', () => {
  expect(moveBox(box, 500, -500, shown)).toEqual({ x: 160, y: 0, size: 240 });
  // The larger movement, 500, is cut to the 300 - 30 = 270 pixels that are left below the corner.
  expect(resizeBox(box, 500, 10, shown).size).toBe(270);
  expect(resizeBox(box, 10, -20, shown).size).toBe(220);
  expect(resizeBox(box, -500, 0, shown).size).toBe(48);
  // Only 20 pixels are left beside x 380, so the minimum of 48 gives way.
  expect(resizeBox({ x: 380, y: 0, size: 20 }, -500, 0, shown).size).toBe(20);
});

it('keeps the same part when the picture is shown smaller', () => {
  const small = { width: 200, height: 150 };
  expect(cutOf(scaleBox(box, shown, small), small, natural, null)).toEqual(
    cutOf(box, shown, natural, null),
  );
});
