import { ServerError } from '@/app/server/request';
import { translate, type TextKey } from '@/i18n';
import { dataUrlOf, fileOf } from '@/platform/data-url';

/** In characters of a data URL. */
const LARGEST = 1_200_000;
const STEPS = [
  { side: 1600, quality: 0.82 },
  { side: 1200, quality: 0.78 },
  { side: 900, quality: 0.72 },
  { side: 700, quality: 0.65 },
];

/**
 * Makes an error that counts as a missing connection, because with one the photo could be uploaded
 * as it is.
 */
const offline = (text: TextKey, cause?: unknown) => new ServerError(translate(text), { cause });

async function decode(url: string): Promise<HTMLImageElement> {
  const image = new Image();
  image.src = url;
  try {
    await image.decode();
  } catch (cause) {
    throw offline('errors.photo_needs_connection', cause);
  }
  return image;
}

/**
 * Whether a picture has transparent parts. Every fortieth pixel is enough to tell. If the pixels
 * can't be read, it may have some.
 */
function isTransparent(context: CanvasRenderingContext2D): boolean {
  const { width, height } = context.canvas;
  try {
    const { data } = context.getImageData(0, 0, width, height);
    for (let alpha = 3; alpha < data.length; alpha += 4 * 40) if (data[alpha]! < 255) return true;
    return false;
  } catch {
    return true;
  }
}

function draw(image: HTMLImageElement, { side, quality }: (typeof STEPS)[number]): string {
  const { naturalWidth: width, naturalHeight: height } = image;
  const scale = Math.min(1, side / (Math.max(width, height) || side));
  const canvas = document.createElement('canvas');
  canvas.width = Math.max(1, Math.round((width || side) * scale));
  canvas.height = Math.max(1, Math.round((height || side) * scale));
  const context = canvas.getContext('2d')!;
  context.imageSmoothingQuality = 'high';
  context.drawImage(image, 0, 0, canvas.width, canvas.height);
  return isTransparent(context)
    ? canvas.toDataURL('image/png')
    : canvas.toDataURL('image/jpeg', quality);
}

/** Returns a photo as text, made so small that every proxy lets it pass. */
export async function shrinkPhotoForOutbox(file: File): Promise<string> {
  const url = await dataUrlOf(file);
  const type = (file.type || /^data:([^;,]*)/.exec(url)?.[1] || '').toLowerCase();
  const image = await decode(url);
  const isSmall = url.length <= LARGEST;
  if (type === 'image/gif') {
    if (isSmall) return url;
    throw offline('errors.animation_too_large');
  }
  const { naturalWidth: width, naturalHeight: height } = image;
  const isShownEverywhere = /^image\/(jpeg|png|webp|avif)$/.test(type);
  if (isSmall && isShownEverywhere && width && height && Math.max(width, height) <= 1600)
    return url;
  for (const step of STEPS) {
    const smaller = draw(image, step);
    if (smaller.length <= LARGEST) return smaller;
  }
  throw offline('errors.photo_too_large');
}

export const isTooLarge = (error: unknown) => error instanceof ServerError && error.status === 413;
const TOO_LARGE = { error: 'This picture is too large.', code: 'server.picture_too_large' };

/** Uploads a photo, made smaller if a proxy before the server finds it too large. */
export const uploadToFit = <Answer>(file: File, upload: (file: File) => Promise<Answer>) =>
  upload(file).catch(async (error) => {
    const smaller = isTooLarge(error) && (await shrinkPhotoForOutbox(file).catch(() => undefined));
    if (!smaller) throw error;
    return upload(fileOf(smaller));
  });

/** Uploads a photo that nothing here keeps for later. */
export async function uploadNow<Answer>(
  file: File,
  upload: (file: File) => Promise<Answer>,
): Promise<Answer> {
  try {
    return await uploadToFit(file, upload);
  } catch (error) {
    if (!isTooLarge(error)) throw error;
    // The proxy doesn't say that it means the photo.
    throw new ServerError(TOO_LARGE.error, { status: 413, answer: TOO_LARGE });
  }
}
