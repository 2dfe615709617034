import { translate } from '@/i18n';

/** A part of a picture. The numbers needn't be whole. */
type Part = [x: number, y: number, width: number, height: number];

/** Draws a part of a picture in the given size, and returns it as a JPEG data URL. */
export function toJpeg(
  image: CanvasImageSource,
  part: Part,
  width: number,
  height: number,
  quality: number,
): string {
  const canvas = document.createElement('canvas');
  canvas.width = width;
  canvas.height = height;
  const context = canvas.getContext('2d')!;
  // A JPEG can't be transparent, so transparent parts would become black.
  context.fillStyle = 'white';
  context.fillRect(0, 0, width, height);
  context.imageSmoothingQuality = 'high';
  context.drawImage(image, ...part, 0, 0, width, height);
  const url = canvas.toDataURL('image/jpeg', quality);
  // Browsers return another type if the canvas is too large for them.
  if (!url.startsWith('data:image/jpeg')) throw new Error(translate('errors.photo_not_encoded'));
  return url;
}

/** Whether the browser can show the picture at an address or in a data URL. */
export async function isPicture(url: string): Promise<boolean> {
  const image = new Image();
  image.referrerPolicy = 'no-referrer';
  image.src = url;
  return image.decode().then(
    () => true,
    () => false,
  );
}

/**
 * Scales a picture down, so that no side is longer than `longest`. A picture that can't be read is
 * returned as it is.
 */
export async function downscaleImage<Url>(url: Url, longest = 1920, quality = 0.92) {
  if (typeof url !== 'string' || !url) return url;
  try {
    const image = new Image();
    image.src = url;
    await image.decode();
    const { naturalWidth: width, naturalHeight: height } = image;
    const scale = Math.min(longest / width, longest / height);
    if (!width || !height || scale >= 1) return url;
    const small = [width, height].map((side) => Math.round(side * scale)) as [number, number];
    return toJpeg(image, [0, 0, width, height], ...small, quality);
  } catch {
    return url;
  }
}
