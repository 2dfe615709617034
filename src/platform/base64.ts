type Bytes = Uint8Array<ArrayBuffer>;
/** Newer web views have these methods, which are faster. */
interface Modern {
  toBase64?(): string;
}
const modern = Uint8Array as unknown as { fromBase64?(text: string): Bytes };

/** One call can't take more than some ten thousand arguments. */
const SLICE = 0x2000;

export function toBase64(bytes: Uint8Array): string {
  const known = (bytes as Modern).toBase64?.();
  if (known !== undefined) return known;
  let text = '';
  for (let at = 0; at < bytes.length; at += SLICE)
    // This is a hundred times faster than spreading the bytes as arguments.
    text += Reflect.apply(String.fromCharCode, null, bytes.subarray(at, at + SLICE));
  return btoa(text);
}

export function fromBase64(base64: string): Bytes {
  if (modern.fromBase64) return modern.fromBase64(base64);
  const text = atob(base64);
  const bytes = new Uint8Array(text.length);
  for (let at = 0; at < text.length; at++) bytes[at] = text.charCodeAt(at);
  return bytes;
}
