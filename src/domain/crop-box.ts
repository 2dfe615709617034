/** A square on a picture, in pixels of the picture as it is shown. */
export interface CropBox {
  x: number;
  y: number;
  size: number;
}
interface Size {
  width: number;
  height: number;
}

const within = (value: number, least: number, most: number) =>
  Math.max(least, Math.min(value, Math.max(least, most)));

const SMALLEST = 48;

export function firstBox({ width, height }: Size): CropBox {
  const size = Math.round(Math.min(width, height) * 0.8);
  return { x: Math.round((width - size) / 2), y: Math.round((height - size) / 2), size };
}

export const moveBox = (
  box: CropBox,
  dx: number,
  dy: number,
  { width, height }: Size,
): CropBox => ({
  x: within(box.x + dx, 0, width - box.size),
  y: within(box.y + dy, 0, height - box.size),
  size: box.size,
});

/** Resizes the square by the larger movement of the pointer. Its top left corner stays. */
export function resizeBox(box: CropBox, dx: number, dy: number, { width, height }: Size): CropBox {
  const change = Math.abs(dx) >= Math.abs(dy) ? dx : dy;
  const most = Math.max(0, Math.min(width - box.x, height - box.y));
  return { ...box, size: within(box.size + change, Math.min(SMALLEST, most), most) };
}

/** Converts the square if the picture is shown in another size. */
export function scaleBox(box: CropBox, from: Size, to: Size): CropBox {
  const scale = to.width / from.width;
  return { x: box.x * scale, y: box.y * scale, size: box.size * scale };
}

export interface Cut {
  x: number;
  y: number;
  width: number;
  height: number;
  /** The side of the resulting square. */
  side: number;
}
/** Returns which part of the original picture to cut out. */
export function cutOf(box: CropBox, shown: Size, natural: Size, outputSize: number | null): Cut {
  const across = natural.width / shown.width;
  const down = natural.height / shown.height;
  const [width, height] = [box.size * across, box.size * down];
  const side = Math.max(1, Math.round(outputSize ?? Math.min(width, height)));
  return { x: box.x * across, y: box.y * down, width, height, side };
}
