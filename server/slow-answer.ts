import type { Context } from 'hono';
import type { HTTPException } from 'hono/http-exception';
import { stream } from 'hono/streaming';
import { SECOND } from '@/domain/lengths-of-time';
import { noLongerThan } from '@/platform/pause';
import { answerOf } from './input';

/** Many proxies give up if they hear nothing for a minute, and not all of them can be told to wait. */
const SILENCE = 15 * SECOND;

/**
 * Answers with JSON that may take minutes. Until it is there, a space is sent now and then, which
 * JSON may begin with. By then the status is 200, so a refusal is known by its `error` alone.
 */
export async function answerSlowly(
  c: Context,
  work: Promise<object>,
  silence = SILENCE,
): Promise<Response> {
  const early = await noLongerThan(silence, work);
  if (early) return c.json(early);
  const end = work.catch((error: HTTPException) => answerOf(error));
  c.header('Content-Type', 'application/json');
  // Whoever compresses or collects the answer would keep the spaces back.
  c.header('Cache-Control', 'no-transform');
  c.header('X-Accel-Buffering', 'no');
  return stream(c, async (answer) => {
    let result: object | undefined;
    while (!result && !answer.aborted) {
      await answer.write(' ');
      result = await noLongerThan(silence, end);
    }
    if (result) await answer.write(JSON.stringify(result));
  });
}
