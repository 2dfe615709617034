/*
 * Reads and saves the days of a diary, and marks a day or a single meal as completed. Both kinds
 * of mark go through `days.mark`, which tells them apart by whether there is a `slot`. Every write
 * runs inside `sql.write` and is dated by `clockOfRequest`.
 */
import { Hono } from 'hono';
import type { Context, Env } from '../context';
import { blankDay } from '../days';
import {
  readAll,
  bodyOf,
  dateParam,
  flag,
  maybe,
  number,
  refuse,
  text,
  timeOf,
  type Reader,
} from '../input';
import { clockOfRequest, directChange } from '../times';

/**
 * What both completion requests send. The handlers take `client_now` out before marking, because
 * it belongs to the clock and not to the mark.
 */
const marked = {
  completed: ((value, name) => !!flag(value, name)) as Reader<boolean>,
  at: maybe(text),
  client_now: maybe(text),
};
/**
 * Accepts whole numbers from 0 to 31, so 31 passes while 32, -1 and 2.5 are refused.
 */
export const mealSlot: Reader<number> = (value, name) => {
  const place = number(value, name);
  return Number.isInteger(place) && place >= 0 && place < 32 ? place : refuse('server.slot');
};

export const diary = ({ days, sql }: Context) =>
  new Hono<Env>()
    .get('/', (c) => {
      const since = timeOf(c.req.query('since'));
      const owner = c.get('owner');
      // A `since` that can't be read as a time gives the whole list rather than an error.
      return c.json(Number.isNaN(since) ? days.list(owner) : days.newsSince(owner, since));
    })
    .get('/:date', (c) => {
      const date = dateParam(c);
      return c.json(days.get(c.get('owner'), date) ?? blankDay(date));
    })
    .put('/:date', async (c) => {
      const [date, body] = [dateParam(c), await bodyOf(c)];
      const saved = sql.write(() => {
        const clock = clockOfRequest(c, sql.tick(), body);
        // NaN becomes 0 here, since any comparison with NaN would be false.
        const seen = timeOf(body.seen) || 0;
        return days.save(c.get('owner'), date, directChange(body), { ...clock, seen });
      });
      return c.json(saved);
    })
    .put('/:date/completion', async (c) => {
      const [date, { client_now, ...mark }] = [dateParam(c), readAll(await bodyOf(c), marked)];
      const { completed_at } = sql.write(() =>
        days.mark(c.get('owner'), date, mark, clockOfRequest(c, sql.tick(), { client_now })),
      );
      return c.json({ ok: true, date, completed_at });
    })
    .put('/:date/meal-completion', async (c) => {
      const [date, body] = [dateParam(c), await bodyOf(c)];
      const { client_now, ...mark } = readAll(body, { ...marked, slot: mealSlot });
      const { completed_meals } = sql.write(() =>
        days.mark(c.get('owner'), date, mark, clockOfRequest(c, sql.tick(), { client_now })),
      );
      return c.json({ ok: true, date, completed_meals });
    });
