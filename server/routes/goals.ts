/*
 * Answers with the owner's energy expenditure. The date in the query is optional; without one,
 * undefined is handed on.
 */
import { Hono } from 'hono';
import type { Context, Env } from '../context';
import { expenditureOf } from '../energy';
import { date, maybe, readAll } from '../input';

export const goals = (context: Context) =>
  new Hono<Env>().get('/adaptive-tdee', (c) => {
    const asked = readAll(c.req.query(), { date: maybe(date) });
    return c.json(expenditureOf(context, c.get('owner'), asked.date ?? undefined));
  });
