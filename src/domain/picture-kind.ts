/** How many of the first bytes of a file `pictureKind` needs. */
export const HEAD_LENGTH = 16;

/**
 * Returns the type of a picture, judged by its first bytes because names and types can be wrong.
 * Each character of `head` is one byte.
 */
export function pictureKind(head: string): string | undefined {
  if (head.startsWith('\xff\xd8\xff')) return 'jpg';
  if (head.startsWith('\x89PNG\r\n\x1a\n')) return 'png';
  if (/^GIF8[79]a/.test(head)) return 'gif';
  if (/^RIFF.{4}WEBP/s.test(head)) return 'webp';
  if (/^.{4}ftypavi[fs]/s.test(head)) return 'avif';
  return undefined;
}

/** Returns the type of a picture as browsers write it, given its kind or the name of its file. */
export const pictureType = (name: string): string =>
  `image/${name.slice(name.lastIndexOf('.') + 1).replace('jpg', 'jpeg')}`;
