import { Hono } from 'hono';
import type { Context, Env } from '../context';
import { expenditureOf } from '../energy';

export const goals = (context: Context) =>
  new Hono<Env>().get('/adaptive-tdee', (c) => c.json(expenditureOf(context, c.get('owner'))));
