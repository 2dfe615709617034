import { refuse } from './input';

/** In bytes, after unpacking. No recipe, product or list of releases is larger. */
const LARGEST = 20 * 1024 * 1024;

/** Like `fetch`, but reading a larger answer fails: it could fill this server's memory. */
export async function fetchOutside(url: string, options?: RequestInit): Promise<Response> {
  const response = await fetch(url, options);
  let size = 0;
  const limit = new TransformStream<Uint8Array, Uint8Array>({
    transform(piece, rest) {
      size += piece.length;
      if (size > LARGEST) refuse('server.answered_too_much', 502, { host: new URL(url).host });
      rest.enqueue(piece);
    },
  });
  return new Response(response.body?.pipeThrough(limit), response);
}
