export interface Point {
  x: number;
  y: number;
}
interface Size {
  width: number;
  height: number;
}

export const isWide = ({ width }: Size) => width > 768;

const within = (value: number, least: number, most: number) =>
  Math.max(least, Math.min(value, most));

const EDGE = 8;
const BOX = 64;

/** Returns the nearest position inside the window, or null if the window is too small. */
export function insideWindow({ x, y }: Point, { width, height }: Size): Point | null {
  if (Math.min(width, height) < EDGE + BOX) return null;
  return { x: within(x, EDGE, width - BOX), y: within(y, EDGE, height - BOX) };
}

const FACE = 60;
const PANEL = 420;
const GAP = 16;

/**
 * Places the panel beside the face, on the side towards the middle of the window. `face` is null if
 * the face is in its usual corner.
 */
export function placeChat(face: Point | null, { width, height }: Size) {
  const { x, y } = face ?? { x: width - 80, y: height - 156 };
  const tall = Math.min(640, 0.8 * height);
  const left = x + FACE / 2 > width / 2 ? x + FACE - PANEL : x;
  const top = y + FACE / 2 > height / 2 ? y - GAP - tall : y + FACE + GAP;
  return {
    left: within(left, GAP, Math.max(GAP, width - PANEL - GAP)),
    top: within(top, GAP, Math.max(GAP, height - tall - GAP)),
    height: tall,
  };
}
