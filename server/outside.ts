import { refuse } from './input';

/** Bytes, unpacked: more than any recipe, product or list of releases. */
const LARGEST = 20 * 1024 * 1024;

/** What another server says, cut off where it says more than this one could hold. */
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
