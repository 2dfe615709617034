import { translate } from '@/i18n';

/** Bytes that even a bad line carries in a millisecond. */
const SLOW_LINE = 10;

function weightOf(sent: unknown): number {
  if (typeof sent === 'string') return sent.length;
  if (sent instanceof Blob) return sent.size;
  return sent instanceof FormData
    ? [...sent.values()].reduce((sum, value) => sum + weightOf(value), 0)
    : 0;
}

/** After so many milliseconds without a word nobody waits to see what is kept here. */
const SILENCE = 1000;
/** What may take minutes is answered when it is done: its silence says nothing of the server. */
const MINUTE = 60_000;
let askedAt: number | undefined;

/** Whether the server says nothing for a while, to whoever asks, and this isn't done either. */
export async function staysSilent(work: Promise<unknown>): Promise<boolean> {
  const left = SILENCE - (performance.now() - (askedAt ?? performance.now()));
  const isDone = () => false;
  return Promise.race([
    work.then(isDone, isDone),
    new Promise<boolean>((resolve) => setTimeout(resolve, left, true)),
  ]);
}

/**
 * How long a request waits without a word from the server before it is given up. What goes up or
 * comes down over a slow line takes the time that it needs.
 */
export function patience(milliseconds: number, goesUp: unknown) {
  const limit = new AbortController();
  const giveUp = () =>
    limit.abort(new DOMException(translate('errors.no_answer_in_time'), 'TimeoutError'));
  let timer: ReturnType<typeof setTimeout>;
  const isAnsweredAtOnce = milliseconds < MINUTE;
  if (isAnsweredAtOnce) askedAt ??= performance.now();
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
    end() {
      clearTimeout(timer);
      if (isAnsweredAtOnce) askedAt = undefined;
    },
  };
}
