import { MINUTE } from '@/domain/lengths-of-time';
import { translate } from '@/i18n';
import { noLongerThan } from '@/platform/pause';

/** How many bytes per millisecond even a bad line carries. */
const SLOW_LINE = 10;

function weightOf(sent: unknown): number {
  if (typeof sent === 'string') return sent.length;
  if (sent instanceof Blob) return sent.size;
  return sent instanceof FormData
    ? [...sent.values()].reduce((sum, value) => sum + weightOf(value), 0)
    : 0;
}

/** After so many milliseconds without an answer from the server, screens show the local copies. */
const SILENCE = 1000;
let askedAt: number | undefined;

/** Whether the server has answered no request for a while, and this work isn't done either. */
export async function staysSilent(work: Promise<unknown>): Promise<boolean> {
  const left = SILENCE - (performance.now() - (askedAt ?? performance.now()));
  const isDone = () => false;
  return noLongerThan(left, work.then(isDone, isDone), true);
}

/**
 * Requests without an answer, by their number. Browsers send only a few at a time, and later ones wait
 * for those. So each answer is a sign of life for all that were asked after it.
 */
const unanswered = new Map<number, () => void>();
let asked = 0;

/**
 * Limits how long a request waits without a sign of life from the server. Uploads and downloads
 * over a slow line take the time that they need. If `task` is aborted, the request ends with it.
 */
export function patience(milliseconds: number, goesUp: unknown, task?: AbortSignal) {
  const limit = new AbortController();
  const end = () => limit.abort(task!.reason);
  // Older web views lack `AbortSignal.any`.
  if (task?.aborted) end();
  task?.addEventListener('abort', end);
  const giveUp = () =>
    limit.abort(new DOMException(translate('errors.no_answer_in_time'), 'TimeoutError'));
  let timer: ReturnType<typeof setTimeout>;
  // Requests with a longer time limit may take minutes, so their silence doesn't mean that the server
  // is away.
  const isAnsweredAtOnce = milliseconds < MINUTE;
  if (isAnsweredAtOnce) askedAt ??= performance.now();
  const wait = (longer = 0) => {
    clearTimeout(timer);
    timer = setTimeout(giveUp, milliseconds + longer);
  };
  const place = ++asked;
  const waitForAnswer = () => wait(weightOf(goesUp) / SLOW_LINE);
  unanswered.set(place, waitForAnswer);
  waitForAnswer();

  const listening = () =>
    new TransformStream({
      transform(piece, text) {
        wait();
        text.enqueue(piece);
      },
    });
  return {
    signal: limit.signal,
    read({ body }: Response): Promise<string> {
      unanswered.delete(place);
      wait();
      for (const [later, waitOn] of unanswered) if (later > place) waitOn();
      return new Response(body?.pipeThrough(listening())).text();
    },
    end() {
      unanswered.delete(place);
      clearTimeout(timer);
      task?.removeEventListener('abort', end);
      if (isAnsweredAtOnce) askedAt = undefined;
    },
  };
}
