/** How many of a file's first bytes `pictureKind` needs. */
export const HEAD = 16;

/** What a picture is, by its first bytes, a sign for each: names and types can say anything. */
export function pictureKind(head: string): string | undefined {
  if (head.startsWith('\xff\xd8\xff')) return 'jpg';
  if (head.startsWith('\x89PNG\r\n\x1a\n')) return 'png';
  if (/^GIF8[79]a/.test(head)) return 'gif';
  if (/^RIFF.{4}WEBP/s.test(head)) return 'webp';
  if (/^.{4}ftypavi[fs]/s.test(head)) return 'avif';
  return undefined;
}
