/*
 * Serves a person's readings and workouts from watches and scales as JSON. Handlers take the owner
 * from the request context and read the stored data through `context.wellness`. For a provider's
 * page, its name selects a list of sources, and the two routes that use it drop rows from other
 * sources.
 */
import { Hono, type Context as RequestContext } from 'hono';
import type { Context, Env } from '../context';
import { burnedBefore } from '../energy';
import { readAll, date, daysAsked, maybe, refuse, text } from '../input';
import { today } from '../person-day';

/**
 * The sources that each provider's page shows. If two have a value for the same day, the later one
 * in the list counts.
 */
const sources = new Map([
  ['fitbit', ['health_connect', 'fitbit']],
  ['garmin', ['garmin']],
  ['withings', ['withings']],
]);

export function wellness(context: Context) {
  const { wellness } = context;
  const sourcesOf = (provider: string) =>
    sources.get(provider) ?? refuse('server.no_such_provider', 404);
  const daysOf = (c: RequestContext<Env>) => daysAsked(c, today(context, c.get('owner')));
  return new Hono<Env>()
    .get('/latest', (c) => {
      const { metric } = readAll(c.req.query(), { metric: text });
      return c.json(wellness.latest(c.get('owner'), metric) ?? null);
    })
    .get('/calories-out', (c) => {
      const asked = readAll(c.req.query(), { date: maybe(date) }).date;
      return c.json(burnedBefore(context, c.get('owner'), asked ?? today(context, c.get('owner'))));
    })
    .get('/:provider/data', (c) => {
      const provider = c.req.param('provider');
      // This comes before the days are read, so an unknown provider is answered with 404 whatever
      // days were asked for.
      const order = sourcesOf(provider);
      const days: Record<string, Record<string, unknown>> = {};
      const readings = wellness
        .between(c.get('owner'), ...daysOf(c))
        .filter(({ source }) => order.includes(source))
        .sort((a, b) => order.indexOf(a.source) - order.indexOf(b.source));
      // Later rows overwrite earlier ones, so the sort above decides which source counts. For
      // `fitbit`, `health_connect` has index 0 and `fitbit` 1: if both have the same metric for a
      // day, the value from `fitbit` stays.
      for (const { date, metric_type, value } of readings)
        (days[date] ??= {})[metric_type] = provider === 'withings' ? { value } : value;
      return c.json(days);
    })
    .get('/:provider/workouts', (c) => {
      const order = sourcesOf(c.req.param('provider'));
      const workouts = wellness.workouts(c.get('owner'), ...daysOf(c));
      return c.json(workouts.filter(({ source }) => order.includes(source)));
    })
    .all('/:provider/*', () => refuse('server.nothing_here', 404));
}
