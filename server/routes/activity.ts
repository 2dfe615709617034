/*
 * Lets a person list, sum up, add, change and remove their own activity entries. Each write runs
 * inside `sql.write`, where `sql.tick()` supplies the time from which `clockOfRequest` makes the
 * clock of the change. A change or removal that finds no entry for this owner ends in the 404 of
 * `missing`.
 */
import { Hono } from 'hono';
import type { ActivityPolicy } from '@/domain/records';
import type { Context, Env } from '../context';
import { activityOn } from '../energy';
import { readAll, bodyOf, date, dateParam, daysAsked, idParam, refuse, text } from '../input';
import { today } from '../person-day';
import { clockOfRequest, directChange } from '../times';

export function activity(context: Context) {
  const { records, sql } = context;
  const entries = records.activity;
  const missing = () => refuse('server.activity_gone', 404);
  return new Hono<Env>()
    .get('/', (c) => {
      const rows = entries.list(
        c.get('owner'),
        '$.date BETWEEN ? AND ?',
        ...daysAsked(c, today(context, c.get('owner'))),
      );
      // Dates written as year, month and day sort as text in calendar order, so 2024-09-30 comes
      // before 2024-10-01.
      return c.json(rows.sort((a, b) => String(a.date).localeCompare(String(b.date))));
    })
    .get('/:date', (c) => c.json(entries.list(c.get('owner'), '$.date = ?', dateParam(c))))
    .get('/sum/:date', (c) => {
      const policy = c.req.query('policy') as ActivityPolicy | undefined;
      return c.json(activityOn(context, c.get('owner'), dateParam(c), policy));
    })
    .post('/', async (c) => {
      const [owner, body] = [c.get('owner'), await bodyOf(c)];
      readAll(body, { date, name: text });
      // An entry already known under this `client_key` is returned as it is, so a repeated request
      // doesn't add a second one. Lookup and creation stay in one write for that reason.
      const entry = sql.write(
        () =>
          entries.known(owner, body.client_key) ??
          entries.create(owner, directChange(body), clockOfRequest(c, sql.tick(), body)),
      );
      return c.json(entry);
    })
    .put('/:id', async (c) => {
      const [id, body] = [idParam(c), await bodyOf(c)];
      const changed = sql.write(() =>
        entries.change(c.get('owner'), id, directChange(body), clockOfRequest(c, sql.tick(), body)),
      );
      return c.json(changed?.row ?? missing());
    })
    .delete('/:id', (c) => {
      const id = idParam(c);
      const deleted = sql.write(() =>
        entries.remove(c.get('owner'), id, clockOfRequest(c, sql.tick())),
      );
      return deleted ? c.json({ ok: true }) : missing();
    });
}
