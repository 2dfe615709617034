/*
 * Builds the routes of the made-up providers in two groups, the consent pages and the ones for an
 * owner's own links, over one shared Watches. They need the same instance, because authorize puts
 * a state into its away and the callback takes it from there. A link goes through config,
 * authorize, consent and callback in that order. After that, each sync checks the access first and
 * then lets WatchSync write the readings or workouts.
 */
import { randomUUID } from 'node:crypto';
import { Hono } from 'hono';
import { trackOf } from '../track';
import { MASK } from '../../../server/app-config';
import type { Context, Env } from '../../../server/context';
import { all, bodyOf, maybe, refuseWith, text } from '../../../server/input';
import { originOf } from '../../../server/session';
import { stamp } from '../../../server/times';
import { daysIn, personOf, WatchSync } from '../watch-sync';
import { makerOf, Watches, type Watch } from '../watches';
import { consent } from './consent';

const TEN_MINUTES = 600_000;

/** What an administrator has registered for everybody at the providers; the secrets stay here. */
const DEFAULTS = {
  google_health_client_id: 'made-up-client',
  google_health_client_secret: MASK,
  google_health_redirect_uri: '',
  withings_client_id: 'made-up-client',
  withings_client_secret: MASK,
  withings_redirect_uri: '',
};

/** Providers of watches and scales that are made up: what anybody may ask, and what needs a session. */
export function madeUpWatches(context: Context) {
  const watches = new Watches(context.sql);
  return { defaults: DEFAULTS, open: consent(context, watches), own: links(context, watches) };
}

function links(context: Context, watches: Watches) {
  const { sql, wellness } = context;
  // One instance serves all requests, since it remembers in memory which days Fitbit was asked
  // for; a new one for each request would forget the hourly limit.
  const sync = new WatchSync(context);
  const isConfigured = ({ client_id, has_secret }: Watch) => !!client_id && !!has_secret;

  return new Hono<Env>()
    .get('/:maker/config', (c) => {
      const maker = makerOf(c);
      const { client_id, redirect_uri } = watches.get(c.get('owner'), maker);
      return c.json({
        [maker === 'garmin' ? 'consumer_key' : 'client_id']: client_id,
        redirect_uri,
      });
    })
    .put('/:maker/config', async (c) => {
      const [maker, body] = [makerOf(c), await bodyOf(c)];
      const { id, uri } = all(
        { id: body.client_id ?? body.consumer_key, uri: body.redirect_uri },
        { id: maybe(text), uri: maybe(text) },
      );
      // A client id or address left out of the body still replaces the stored one. Access and the
      // time of the last sync aren't named here, so change carries them over.
      watches.change(c.get('owner'), maker, {
        client_id: id ?? '',
        redirect_uri: uri ?? '',
        // Without one the secret of before counts.
        ...(body.client_secret || body.consumer_secret ? { has_secret: 1 } : {}),
      });
      return c.json({ ok: true });
    })
    .get('/:maker/status', (c) => {
      const [owner, maker] = [c.get('owner'), makerOf(c)];
      const watch = watches.get(owner, maker);
      // Access that was taken away still counts as connected until a sync finds out. For a
      // connected fitbit link, owner 2 gets fitbitUserId "2042".
      return c.json({
        connected: !!watch.access,
        configured: isConfigured(watch),
        ...(watch.access && { [`${maker}UserId`]: String(2040 + personOf(owner)) }),
        lastSyncedAt: watch.synced_at && stamp(watch.synced_at),
      });
    })
    .get('/:maker/authorize', (c) => {
      const [owner, maker] = [c.get('owner'), makerOf(c)];
      if (!isConfigured(watches.get(owner, maker))) refuseWith('Save the API credentials first.');
      const state = randomUUID();
      watches.away.put(state, { owner, maker, isPhone: !!c.req.query('native') }, TEN_MINUTES);
      // Only the end of the path changes, so google-health stays in it through consent and
      // callback.
      const page = c.req.path.replace(/authorize$/, 'consent');
      return c.json({ url: `${originOf(c)}${page}?state=${state}` });
    })
    .post('/:maker/sync', async (c) => {
      // The body is read before the access is checked: a refused span of days then doesn't use up
      // the one answer that access was revoked.
      const [owner, maker, days] = [c.get('owner'), makerOf(c), daysIn(await bodyOf(c))];
      watches.checkAccess(owner, maker);
      const found = sync.readings(owner, maker, days);
      watches.change(owner, maker, { synced_at: sql.tick() });
      // Here synced counts days and count adds up their values. If 365 days are asked for and 150
      // can be read, synced is 150 and rateLimited is true. As daysIn puts the latest day first,
      // metrics are those of the latest day read.
      return c.json({
        synced: found.length,
        dates: found.length,
        count: found.reduce((sum, { count }) => sum + count, 0),
        rateLimited: found.length < days.length,
        metrics: found[0]?.metrics ?? {},
        results: Object.fromEntries(found.map(({ day, count }) => [day, { ok: true, count }])),
      });
    })
    .delete('/:maker/disconnect', (c) => {
      // The credentials stay, so the person can link again without typing them.
      watches.change(c.get('owner'), makerOf(c), { access: null });
      return c.json({ ok: true });
    })
    .post('/fitbit/workouts/sync', async (c) => {
      const [owner, days] = [c.get('owner'), daysIn(await bodyOf(c))];
      watches.checkAccess(owner, 'fitbit');
      return c.json({ synced: sync.workouts(owner, days) });
    })
    .post('/fitbit/workouts/:id/gps', (c) => {
      // A source_id such as fitbit/2026-03-04 has a slash, so it comes percent-encoded as one part
      // of the path, and param decodes it.
      const [owner, id] = [c.get('owner'), c.req.param('id')];
      watches.checkAccess(owner, 'fitbit');
      const workout =
        wellness.workouts(owner, '', '~').find(({ source_id }) => source_id === id) ??
        refuseWith('There is no such workout.', 404);
      const gps_data = trackOf(personOf(owner), workout.date);
      // Kept, it comes to every device.
      sql.write(() => wellness.putWorkout(owner, { ...workout, gps_data }, sql.tick()));
      return c.json({ gps_data });
    });
}
