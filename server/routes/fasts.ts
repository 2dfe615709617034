/*
 * Starts, ends, corrects and lists fasts. A fast without `end_at` is running, and `/start` refuses
 * to begin another beside it. The start and the end are both taken from the request's clock
 * through `momentOf`, inside the same `sql.write` that looks up the fast, so what was looked up
 * still holds when the change is made.
 */
import { Hono } from 'hono';
import { DAY, MINUTE } from '@/domain/lengths-of-time';
import type { Context, Env } from '../context';
import { bodyOf, idParam, refuse } from '../input';
import { clockOfRequest, directChange } from '../times';

/**
 * Returns when somebody has begun or ended a fast. If this machine's clock was set back, the time by which
 * changes are dated is ahead of it, and hardly goes on.
 */
function momentOf({ now, made }: ReturnType<typeof clockOfRequest>): number {
  // If `now` is 12:00 while the machine says 11:00, it is an hour ahead, and a `made` of 11:58
  // becomes 10:58. A lead of up to a minute is left as it is.
  const ahead = now - Date.now();
  return ahead > MINUTE ? made - ahead : made;
}

/** A fast may have begun within the last day; anything else begins now. */
function startOf(asked: unknown, now: number): string {
  // With `now` at 20:00 on Tuesday, 21:00 on Monday is kept, while 19:00 on Monday or any later
  // time than `now` gives `now`. Text that isn't a date parses to NaN, which fails both
  // comparisons and also gives `now`.
  const at = Date.parse(String(asked));
  return new Date(at <= now && at > now - DAY ? at : now).toISOString();
}
function goalOf(asked: unknown): number {
  // Goals are kept to a tenth of an hour, so 13.37 becomes 13.4. Zero, negative numbers, more than
  // 168 and anything that isn't a number give 16.
  const hours = Number(asked);
  return hours > 0 && hours <= 168 ? Math.round(hours * 10) / 10 : 16;
}

export function fasts({ records, sql }: Context) {
  const { fasts } = records;
  // Newest first. Times as `toISOString` writes them have the same order as text.
  const latest = (owner: number) =>
    fasts.list(owner).sort((a, b) => String(b.start_at).localeCompare(String(a.start_at)));
  const running = (owner: number) => latest(owner).find(({ end_at }) => !end_at);
  const missing = () => refuse('server.fast_gone', 404);

  return new Hono<Env>()
    .get('/', (c) => {
      const limit = Number(c.req.query('limit')) || 60;
      // A limit that is missing, zero or no number has become 60 above, and a negative one gives a
      // single fast.
      return c.json(latest(c.get('owner')).slice(0, Math.max(1, limit)));
    })
    .get('/active', (c) => c.json(running(c.get('owner')) ?? null))
    .post('/start', async (c) => {
      const [owner, body] = [c.get('owner'), await bodyOf(c)];
      const started = sql.write(() => {
        // This has to come before the check for a running fast. A repeated request would otherwise
        // meet the fast that it started itself and be refused with a 409.
        const known = fasts.known(owner, body.client_key);
        if (known) return known;
        if (running(owner)) refuse('server.fast_running', 409);
        const clock = clockOfRequest(c, sql.tick(), body);
        const start_at = startOf(body.start_at, momentOf(clock));
        const { client_key, created_at } = body;
        const fast = { start_at, goal_hours: goalOf(body.goal_hours), client_key, created_at };
        return fasts.create(owner, fast, clock);
      });
      return c.json(started);
    })
    .post('/:id/end', (c) => {
      const [owner, id] = [c.get('owner'), idParam(c)];
      const ended = sql.write(() => {
        const fast = fasts.get(owner, id);
        // Ending a fast twice keeps the first `end_at` and returns the fast unchanged. If there is
        // none, undefined goes on to `missing` below.
        if (!fast || fast.end_at) return fast;
        const clock = clockOfRequest(c, sql.tick());
        const end_at = new Date(momentOf(clock)).toISOString();
        return fasts.change(owner, id, { end_at }, clock)!.row;
      });
      return c.json(ended ?? missing());
    })
    .patch('/:id', async (c) => {
      const [id, body] = [idParam(c), await bodyOf(c)];
      const changed = sql.write(() =>
        fasts.change(c.get('owner'), id, directChange(body), clockOfRequest(c, sql.tick(), body)),
      );
      return c.json(changed?.row ?? missing());
    })
    .delete('/:id', (c) => {
      const id = idParam(c);
      const deleted = sql.write(() =>
        fasts.remove(c.get('owner'), id, clockOfRequest(c, sql.tick())),
      );
      return deleted ? c.json({ ok: true }) : missing();
    });
}
