/** Returns null for a text that is no address. Web views older than Chrome 120 lack `URL.canParse`. */
export function parseUrl(text: string): URL | null {
  try {
    return new URL(text);
  } catch {
    return null;
  }
}
