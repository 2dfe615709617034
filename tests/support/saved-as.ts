/**
 * Returns the bytes of a text as another program saves it, with a byte order mark if it is Unicode.
 */
export function savedAs(encoding: string, text: string): Uint8Array<ArrayBuffer> {
  if (encoding === 'utf-8') return new TextEncoder().encode(`\uFEFF${text}`);
  if (encoding.startsWith('utf-16')) {
    const bytes = Buffer.from(`\uFEFF${text}`, 'utf16le');
    return Uint8Array.from(encoding === 'utf-16be' ? bytes.swap16() : bytes);
  }
  const bytes = Uint8Array.from({ length: 256 }, (_, n) => n);
  // Without `stream`, Node would read Windows-1252 as Latin 1.
  const signs = new TextDecoder(encoding).decode(bytes, { stream: true });
  return Uint8Array.from([...text], (sign) => {
    const byte = signs.indexOf(sign);
    if (byte < 0) throw new Error(`${encoding} has no ${sign}.`);
    return byte;
  });
}
