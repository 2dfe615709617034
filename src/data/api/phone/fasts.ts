/*
 * Answers the requests about fasts from the phone's database, under the names by which
 * `routeRequests` looks them up. Changes are written first and then passed to `tell`.
 */
import {
  dbDeleteFast,
  dbEndFast,
  dbGetActiveFast,
  dbGetFasts,
  dbStartFast,
  dbUpdateFast,
} from '@/db';
import type { Fast } from '@/domain/records';
import type { Paths } from './paths';
import type { TellServer } from './tell-server';

const USUAL = 60;
/**
 * The limit is kept from 1 to this. A missing, unreadable or zero limit becomes 60, -5 becomes 1,
 * and 1000 becomes 365.
 */
const MOST = 365;

export function phoneFasts(tell: TellServer): Paths {
  function changed(fast: Fast | null) {
    // `fast` can be null, so the function may run only if there is a row.
    tell(fast, (there) => ['PATCH', `/api/fasts/${there}`, fast!]);
    return fast;
  }
  return {
    'GET /api/fasts/active': dbGetActiveFast,
    'GET /api/fasts': ({ query }) =>
      dbGetFasts(Math.min(MOST, Math.max(1, parseInt(query.get('limit') ?? '') || USUAL))),
    async 'POST /api/fasts/start'({ body }) {
      const { goal_hours, start_at } = body as Partial<Fast>;
      const fast = await dbStartFast(goal_hours, start_at);
      tell(fast, 'push now');
      return fast;
    },
    'POST /api/fasts/:id/end': async ({ id }) => changed(await dbEndFast(id)),
    'PATCH /api/fasts/:id': async ({ id, body }) => changed(await dbUpdateFast(id, body)),
    async 'DELETE /api/fasts/:id'({ id }) {
      await dbDeleteFast(id);
      tell(null, 'push now');
      return { ok: true };
    },
  };
}
