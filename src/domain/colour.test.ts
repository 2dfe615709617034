/*
 * Checks the conversion from hex to hue, saturation and lightness, and back.
 */
import { expect, test } from 'vitest';
import { hexOf, hslOf, rgbFromHsl, rgbOf, type Channels } from './colour';

test.each<[hex: string, hsl: Channels, back: string]>([
  ['#12ab34', [133, 81, 37], '#12ab33'],
  ['#4FFFB0', [153, 100, 65], '#4dffaf'],
  ['#ff0080', [330, 100, 50], '#ff0080'],
  ['#0000ff', [240, 100, 50], '#0000ff'],
  ['#8d8d8d', [0, 0, 55], '#8c8c8c'],
  ['#000000', [0, 0, 0], '#000000'],
  ['#ffffff', [0, 0, 100], '#ffffff'],
])('%s has hue, saturation and lightness %j', (hex, hsl, back) => {
  expect(hslOf(rgbOf(hex))).toEqual(hsl);
  // Whole degrees and percents can't tell all colours apart, so #4FFFB0 comes back as #4dffaf.
  expect(hexOf(rgbFromHsl(hsl))).toBe(back);
});
