/*
 * Hands the caller's diary from 40 days back and their `weight_kg` readings to `adaptiveTdee`,
 * with one `now` for both window and calculation.
 */
import { Hono } from 'hono';
import { adaptiveTdee } from '@/domain/adaptive-tdee';
import { addDays, localDateStr } from '@/domain/dates';
import type { Context, Env } from '../context';

export const goals = ({ days, wellness }: Context) =>
  new Hono<Env>().get('/adaptive-tdee', (c) => {
    const owner = c.get('owner');
    const now = new Date();
    const recent = days.list(owner, addDays(localDateStr(now), -40));
    return c.json(adaptiveTdee(recent, wellness.of(owner, 'weight_kg'), now));
  });
