/** Bytes that even a bad line carries in a millisecond. */
const SLOW_LINE = 10;

function weightOf(sent: unknown): number {
  if (typeof sent === 'string') return sent.length;
  if (sent instanceof Blob) return sent.size;
  return sent instanceof FormData
    ? [...sent.values()].reduce((sum, value) => sum + weightOf(value), 0)
    : 0;
}

/**
 * How long a request waits without a word from the server before it is given up. What goes up or
 * comes down over a slow line takes the time that it needs.
 */
export function patience(milliseconds: number, goesUp: unknown) {
  const limit = new AbortController();
  const giveUp = () =>
    limit.abort(new DOMException('The server did not answer in time.', 'TimeoutError'));
  let timer: ReturnType<typeof setTimeout>;
  const wait = (longer = 0) => {
    clearTimeout(timer);
    timer = setTimeout(giveUp, milliseconds + longer);
  };
  wait(weightOf(goesUp) / SLOW_LINE);

  const listening = () =>
    new TransformStream({
      transform(piece, text) {
        wait();
        text.enqueue(piece);
      },
    });
  return {
    signal: limit.signal,
    read: ({ body }: Response) => new Response(body?.pipeThrough(listening())).text(),
    end: () => clearTimeout(timer),
  };
}
