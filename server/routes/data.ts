import { Hono } from 'hono';
import type { Context, Env } from '../context';
import { bodyOf } from '../input';
import { restoreExport } from '../restore';
import { clockOf } from '../times';

/**
 * Requests about all data of somebody: to import an export, or to delete everything but the
 * settings.
 */
export const data = (context: Context) =>
  new Hono<Env>()
    .post('/import', async (c) => {
      const body = await bodyOf(c);
      const { sql } = context;
      return c.json(
        sql.write(() => restoreExport(context, c.get('owner'), body, clockOf(sql.tick()))),
      );
    })
    .delete('/', (c) => {
      const { sql, records, days, wellness, chat } = context;
      sql.write(() => {
        const now = sql.tick();
        for (const keeper of [...Object.values(records), days, wellness, chat])
          keeper.erase(c.get('owner'), now);
      });
      return c.json({ ok: true });
    });
