const NAME = /^\d{13}-[0-9a-f]{16}\.(jpg|png|gif|webp|avif)$/;

/** Whether a server keeps a picture under this name. */
export const isUpload = (name: string) => NAME.test(name);

/**
 * Returns the name for a new picture. `random` has 16 hexadecimal digits, so that nobody can guess
 * it.
 */
export const uploadName = (kind: string, time: number, random: string) =>
  `${String(time).padStart(13, '0')}-${random}.${kind}`;

/** Under this name a browser's worker keeps pictures of the server. */
export const UPLOADS_CACHE = 'uploads-cache';
