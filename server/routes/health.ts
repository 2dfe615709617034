/*
 * Answers ok only if the database can run a query.
 */
import { Hono } from 'hono';
import type { Context } from '../context';

export const health = ({ database }: Context) =>
  new Hono().get('/', (c) => {
    database.prepare('SELECT 1').get();
    return c.json({ ok: true });
  });
