import { translate } from '@/i18n';

/** A part of a picture in whole numbers or not: left, top, width, height. */
type Part = [x: number, y: number, width: number, height: number];

/** That part of a picture, drawn in the given size, as the data URL of a JPEG. */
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
  // A JPEG knows no transparency: without a ground it would turn black.
  context.fillStyle = 'white';
  context.fillRect(0, 0, width, height);
  context.imageSmoothingQuality = 'high';
  context.drawImage(image, ...part, 0, 0, width, height);
  const url = canvas.toDataURL('image/jpeg', quality);
  // What a browser answers for a canvas that it can't hold.
  if (!url.startsWith('data:image/jpeg')) throw new Error(translate('errors.photo_not_encoded'));
  return url;
}

/** Whether a browser can show what an address or a data URL holds. */
export async function isPicture(url: string): Promise<boolean> {
  const image = new Image();
  image.referrerPolicy = 'no-referrer';
  image.src = url;
  return image.decode().then(
    () => true,
    () => false,
  );
}

/** The picture with no side longer than `longest`. One that can't be read comes back as it is. */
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
