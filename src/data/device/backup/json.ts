/*
 * Turns rows into a stream of JSON bytes, encoding one part each time the reader asks for more.
 */
import { jsonParts } from '@/domain/json-parts';

export function jsonOf(rows: readonly unknown[]): ReadableStream<Uint8Array> {
  const parts = jsonParts(rows);
  const encoder = new TextEncoder();
  return new ReadableStream({
    pull(controller) {
      const { value, done } = parts.next();
      if (done) controller.close();
      else controller.enqueue(encoder.encode(value));
    },
  });
}
