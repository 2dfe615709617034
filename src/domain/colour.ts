/** Red, green and blue from 0 to 255, or the hue in degrees with saturation and lightness in percent. */
export type Channels = readonly [number, number, number];

/**
 * Short forms such as "#fff" and colours with an alpha channel aren't accepted.
 */
export const isHexColour = (text: string) => /^#[0-9a-f]{6}$/i.test(text);

export const rgbOf = (hex: string): Channels => {
  const channel = (at: number) => parseInt(hex.slice(at, at + 2), 16);
  return [channel(1), channel(3), channel(5)];
};
/**
 * Expects whole numbers. The padding keeps two digits for each channel, so 5 becomes "05".
 */
export const hexOf = (rgb: Channels) =>
  `#${rgb.map((channel) => channel.toString(16).padStart(2, '0')).join('')}`;

export function hslOf(rgb: Channels): Channels {
  const [red, green, blue] = rgb.map((channel) => channel / 255) as unknown as Channels;
  const most = Math.max(red, green, blue);
  const span = most - Math.min(red, green, blue);
  const lightness = most - span / 2;
  const percent = Math.round(lightness * 100);
  // Greys have no hue. Returning here also avoids dividing by zero, for the hue and for the
  // saturation of black and white.
  if (!span) return [0, 0, percent];
  // The hue in sixths of the circle, counted from red at 0, green at 2 or blue at 4. Adding 6
  // keeps reds with more blue than green positive: #ff0080 gives about 5.5, so 330°.
  const sixth =
    most === red
      ? ((green - blue) / span + 6) % 6
      : most === green
        ? (blue - red) / span + 2
        : (red - green) / span + 4;
  const saturation = span / (1 - Math.abs(2 * lightness - 1));
  return [Math.round(sixth * 60), Math.round(saturation * 100), percent];
}

export function rgbFromHsl([hue, saturation, percent]: Channels): Channels {
  const lightness = percent / 100;
  // How far a channel can be from the lightness. It is 0 for black and white, whatever the
  // saturation.
  const reach = (saturation / 100) * Math.min(lightness, 1 - lightness);
  const channel = (from: number) => {
    // Each channel follows the same curve around a circle of 12 steps, shifted by its own start.
    // For hue 240 at full saturation and half lightness, red is at 8 and green at 4, which give 0,
    // and blue is at 0, which gives 255.
    const place = (from + hue / 30) % 12;
    return Math.round(255 * (lightness - reach * Math.max(-1, Math.min(place - 3, 9 - place, 1))));
  };
  return [channel(0), channel(8), channel(4)];
}
