function* partsOf(rows: readonly unknown[]): Generator<string> {
  if (!rows.length) return yield '[]';
  for (let at = 0; at < rows.length; at += 200)
    yield (at ? ',' : '[') + JSON.stringify(rows.slice(at, at + 200), null, 2).slice(1, -2);
  yield '\n]';
}

/** Ten years of days are a text of many megabytes: it is made as it is written. */
export function jsonOf(rows: readonly unknown[]): ReadableStream<Uint8Array> {
  const parts = partsOf(rows);
  const encoder = new TextEncoder();
  return new ReadableStream({
    pull(controller) {
      const { value, done } = parts.next();
      if (done) controller.close();
      else controller.enqueue(encoder.encode(value));
    },
  });
}
