/*
 * Links people's accounts with makers of watches and scales and fetches their readings. Somebody
 * saves the credentials of an app, `authorize` remembers the start under a random `state` and
 * returns the provider's address, and the callback matches that `state` and stores the link. Only
 * then can the sync routes fetch anything. The two returned apps share `away`, so both have to
 * come from the same call. Providers report failures as `Trouble`, which becomes a refusal in
 * `own` and a redirect with a message in `open`.
 */
import { randomUUID } from 'node:crypto';
import { Hono, type Context as Request } from 'hono';
import { getCookie } from 'hono/cookie';
import { addDays } from '@/domain/dates';
import { MINUTE } from '@/domain/lengths-of-time';
import type { DateKey } from '@/domain/records';
import { troubleText, type LinkTrouble } from '@/domain/wellness/link-trouble';
import { NOBODY } from '../accounts';
import { isAdministrator } from '../administrators';
import type { Context, Env } from '../context';
import { readAll, bodyOf, date, maybe, refuse, text } from '../input';
import { today } from '../person-day';
import { answerReturns } from '../repeated';
import { bearerOf, SESSION_COOKIE, isOnThisDevice, originOf } from '../session';
import { clockOf, stamp } from '../times';
import { Waiting } from '../waiting';
import type { WellnessLinks } from '../wellness-links';
import type { Link } from '../wellness-links/links';
import {
  Trouble,
  type ClientApp,
  type ProviderIds,
  type WatchProvider,
} from '../wellness-links/watch-provider';

/**
 * A whole leap year fits.
 */
const LONGEST = 366;

/** What this server remembers while somebody is on a provider's page. */
interface Away {
  /**
   * `NOBODY` on a server without accounts, which `isThere` takes into account.
   */
  owner: number;
  provider: WatchProvider;
  /**
   * Kept from the start, so the exchange ends with the same credentials even if others are saved
   * in the meantime.
   */
  app: ClientApp;
  /**
   * Comes from the provider's `begin` and goes back to its `finish`. Not every provider has one.
   */
  verifier?: string;
  /**
   * The session of the browser that began. A phone opens a browser without a session, so there only
   * `state` is checked.
   */
  session: string | undefined;
  /**
   * Decides which check the callback makes and whether it leads back to the app or to the web
   * page.
   */
  isPhone: boolean;
}

/** Returns the days that a request names, the newest first. */
function daysIn(body: Record<string, unknown>, last: DateKey): DateKey[] {
  const asked = readAll(body, { date: maybe(date), from: maybe(date), to: maybe(date) });
  // `date` wins over the other two. Without `to` the span ends at `last`, and without `from` it is
  // a single day. If only `from` is sent and lies two days before `last`, the result has three
  // days.
  const to = asked.date ?? asked.to ?? last;
  const from = asked.date ?? asked.from ?? to;
  const days: DateKey[] = [];
  // `push` returns the new length, so the 367th day is refused at once and a huge span is never
  // built up.
  for (let day = to; day >= from; day = addDays(day, -1))
    if (days.push(day) > LONGEST) refuse('server.year_at_most');
  // The result is never empty. Callers rely on this when they take `days[0]` as the newest and
  // `days.at(-1)` as the oldest day.
  return days.length ? days : refuse('server.from_after_to');
}

/**
 * Requests about links with makers of watches and scales. Those of `open` work without a session,
 * those of `own` need one.
 */
export function wellnessLinks(context: Context, wellness: WellnessLinks) {
  const { accounts, basePath } = context;
  const { apps, links, fetching } = wellness;
  // `unref` keeps this timer from holding the process open when everything else has ended.
  if (context.keepsTime) setInterval(() => wellness.keepTime(), MINUTE).unref();
  const away = new Waiting<Away>();

  const providerOf = (c: Request): WatchProvider =>
    wellness.named(c.req.param('provider')) ?? refuse('server.provider_unavailable', 404);
  const callbackPath = ({ path }: WatchProvider) => `${basePath}/api/wellness/${path}/callback`;

  /**
   * Returns the session of a browser that comes from the provider's site. `identify` ignores its
   * cookie, because the request seems to come from that site.
   */
  function sessionOf(c: Request): string | undefined {
    const token = bearerOf(c) ?? getCookie(c, SESSION_COOKIE);
    // The token counts only if `accounts` knows a session for it, so an outdated cookie is the
    // same as none.
    return token ? accounts.session(token)?.token : undefined;
  }

  // Without accounts `NOBODY` is the valid owner. As soon as the first account exists, it no
  // longer is.
  const isThere = (owner: number) => (owner === NOBODY ? !accounts.exist() : !!accounts.get(owner));

  const open = new Hono().get('/:provider/callback', answerReturns(), async (c) => {
    const provider = providerOf(c);
    const returned = new URL(c.req.url).searchParams;
    // Withings checks that this address answers before it accepts it.
    if (c.req.method === 'HEAD' || !returned.has('state'))
      return c.text(`${provider.name} leads people back to Zelvora here.`);
    const begun = away.take(returned.get('state')!);
    // The key of the result in the query: a path such as "my-scale" gives "my_scale".
    const name = provider.path.replace('-', '_');
    // The query stands before the `#`, so the web page finds it in its address and still opens the
    // wellness view.
    const end = (result: Record<string, string>) => {
      const query = new URLSearchParams(result);
      return c.redirect(
        begun?.isPhone ? `zelvora://wellness?${query}` : `${basePath}/?${query}#/wellness`,
      );
    };
    // An attacker could send somebody to the provider's page with a request of their own, and would
    // then get that person's readings. So the browser that comes back has to be the one that began.
    const isTheirs =
      begun?.provider === provider &&
      (begun.isPhone ? isThere(begun.owner) : begun.session === sessionOf(c));
    // Without a known start there is no owner, so the sentence is made for `NOBODY`.
    const fail = (kind: Trouble['kind']) =>
      end({
        [name]: 'error',
        msg: wellness.sentence(begun?.owner ?? NOBODY, provider, new Trouble(kind, '').told),
      });
    // This comes before anything else is read from the answer, so `finish` never runs for a
    // browser that didn't begin. From here on `begun` is known to be set.
    if (!isTheirs) return fail('too_late');
    if (returned.has('error')) return fail('denied');
    try {
      const grant = await provider.finish(begun.app, returned, begun.verifier);
      // In the meantime the account may have been deleted, or the server's first account made.
      if (!isThere(begun.owner)) return fail('too_late');
      wellness.connect(begun.owner, provider, begun.app, grant);
      // The link is stored even if the grant lacks something. The person is then told what,
      // instead of reading that all went well.
      return grant.lacking ? fail(grant.lacking) : end({ [name]: 'connected' });
    } catch (error) {
      // `JSON.stringify` escapes line breaks, so a message stays on one line of the log.
      console.warn('[wellness]', error instanceof Trouble ? JSON.stringify(error.message) : error);
      return fail(error instanceof Trouble ? error.kind : 'away');
    }
  });

  function refuseFor({ name }: WatchProvider, trouble: Trouble): never {
    // The order matters: trouble that ends the link is 401 even if it would also pass. 502 means
    // that trying again later may help, and 409 that it won't by itself.
    const status = trouble.endsLink ? 401 : trouble.passes ? 502 : 409;
    return refuse(troubleText(trouble.told), status, { provider: name });
  }
  /** Returns the link. If there is none any more, clients know it by the status 401. */
  function linkOf(owner: number, provider: WatchProvider): Link {
    const link = links.of(owner, provider.source);
    if (link?.access) return link;
    // A link that lost its access but kept its trouble is refused with that reason, which says
    // more than "not connected".
    if (link?.trouble) refuseFor(provider, new Trouble(link.trouble as LinkTrouble, 'known'));
    return refuse('server.not_connected', 401, { provider: provider.name });
  }
  async function explained<Result>(provider: WatchProvider, work: () => Promise<Result>) {
    try {
      // The `await` is needed: without it a rejected promise would leave this function without
      // passing the `catch`.
      return await work();
    } catch (error) {
      if (!(error instanceof Trouble)) throw error;
      console.warn('[wellness]', JSON.stringify(error.message));
      return refuseFor(provider, error);
    }
  }

  // The fixed path has to come before `/:provider/status`, which would match it as well. The
  // handlers share a pattern: they take the owner from the request and the provider from the path,
  // and an unknown provider ends in 404 before any work is done.
  const own = new Hono<Env>()
    .get('/garmin/status', (c) =>
      // Garmin gives readings only to its business partners.
      c.json({ connected: false, configured: false, available: false }),
    )
    .get('/:provider/config', (c) => c.json(apps.shown(c.get('owner'), providerOf(c))))
    .put('/:provider/config', async (c) => {
      const provider = providerOf(c);
      const typed = readAll(await bodyOf(c), {
        client_id: maybe(text),
        client_secret: maybe(text),
        redirect_uri: maybe(text),
      });
      const usual = originOf(c) + callbackPath(provider);
      const redirectUri = typed.redirect_uri?.trim() || usual;
      // The host may differ from the one of this request, but the end may not, because only that
      // path leads to the callback in `open`. With the base path "/app" and the provider path "x",
      // it has to end with "/app/api/wellness/x/callback".
      if (!/^https?:/.test(redirectUri) || !redirectUri.endsWith(callbackPath(provider)))
        refuse('server.redirect_uri', 400, {
          path: callbackPath(provider),
          wrong: redirectUri,
        });
      const app = {
        id: typed.client_id?.trim() ?? '',
        secret: typed.client_secret?.trim() ?? '',
        redirectUri,
      };
      apps.save(c.get('owner'), provider, app, isAdministrator(context, c));
      return c.json({ ok: true });
    })
    .get('/:provider/status', (c) => {
      const [owner, provider] = [c.get('owner'), providerOf(c)];
      const link = links.of(owner, provider.source);
      const app = apps.of(owner, provider);
      // The names and the progress are given only while the link has access. Spreading undefined
      // adds no fields, so without a link the rest of the answer keeps its form.
      return c.json({
        connected: !!link?.access,
        configured: !!app,
        redirectUri: app?.redirectUri ?? null,
        ...(link?.access && (JSON.parse(link.names) as ProviderIds)),
        lastSyncedAt: link?.synced_at ? stamp(link.synced_at) : null,
        trouble: link?.trouble ?? null,
        progress: (link?.access && fetching.progress(link)) || null,
      });
    })
    .get('/:provider/authorize', async (c) => {
      const [owner, provider] = [c.get('owner'), providerOf(c)];
      const app = apps.of(owner, provider) ?? refuse('server.credentials_first');
      // Any text that isn't empty counts, whatever it says.
      const isPhone = !!c.req.query('native');
      const { host } = new URL(app.redirectUri);
      // On another host the browser would come back to a page where nobody is signed in.
      if (!isPhone && host !== new URL(originOf(c)).host && !isOnThisDevice(host))
        refuse('server.sign_in_elsewhere', 409, { host });
      const state = randomUUID();
      const { url, verifier } = await provider.begin(app, state);
      const session = c.get('session')?.token;
      // Stored only after `begin` has succeeded. Whoever returns after more than ten minutes is
      // told that it was too late.
      away.put(state, { owner, provider, app, verifier, session, isPhone }, 10 * MINUTE);
      return c.json({ url: url.href });
    })
    .post('/:provider/sync', async (c) => {
      const [owner, provider] = [c.get('owner'), providerOf(c)];
      const days = daysIn(await bodyOf(c), today(context, owner));
      const link = linkOf(owner, provider);
      // `fetch` hands its trouble back next to the days that it could read, so a partial success
      // isn't lost. That is why `explained` isn't used here.
      const { read, missing, trouble } = await fetching.fetch(link, days);
      // Refused only if nothing at all was read. Being busy is no refusal even then: the client
      // hears of it by `rateLimited`.
      if (trouble && trouble.kind !== 'busy' && !read.length) refuseFor(provider, trouble);
      const metrics: Record<DateKey, Record<string, number | null>> = {};
      // The days run from the newest to the oldest, so the last one begins the span. Readings from
      // other sources on the same days are left out, otherwise they would be counted as fetched
      // here.
      for (const one of context.wellness.between(owner, days.at(-1)!, days[0]!))
        if (one.source === provider.source) (metrics[one.date] ??= {})[one.metric_type] = one.value;
      const countOf = (day: DateKey) => Object.keys(metrics[day] ?? {}).length;
      // Days can be missing without any trouble, if the answer just takes long. This stands in for
      // the reason then.
      const why = trouble ?? new Trouble('slow', 'no answer yet');
      const failed = { ok: false, error: wellness.sentence(owner, provider, why.told) };
      // If three days are asked for and two are read, with 4 and 5 readings, `synced` is 2 and
      // `count` is 9, and the third day gets `failed` in `results`. `metrics` holds only the
      // newest day.
      return c.json({
        synced: read.length,
        dates: read.length,
        count: read.reduce((sum, day) => sum + countOf(day), 0),
        rateLimited: trouble?.kind === 'busy',
        /** The server fetches these by itself. */
        left: why.passes ? missing.length : 0,
        metrics: metrics[days[0]!] ?? {},
        results: Object.fromEntries(
          days.map((day) => [day, read.includes(day) ? { ok: true, count: countOf(day) } : failed]),
        ),
      });
    })
    .delete('/:provider/disconnect', (c) => {
      links.disconnect(c.get('owner'), providerOf(c));
      return c.json({ ok: true });
    })
    .post('/:provider/workouts/sync', async (c) => {
      const [owner, provider] = [c.get('owner'), providerOf(c)];
      const days = daysIn(await bodyOf(c), today(context, owner));
      // Only the id is kept. The access is asked for inside `explained`, so that trouble with it
      // is turned into a refusal, too.
      const { id } = linkOf(owner, provider);
      const span = { from: days.at(-1)!, to: days[0]! };
      const workouts = await explained(
        provider,
        async () => provider.workouts?.(links.access(id, provider), span) ?? [],
      );
      const { sql } = context;
      // The provider has answered by now, so nothing is awaited while writing. All workouts are
      // stored in one go and with the same clock.
      sql.write(() => {
        const clock = clockOf(sql.tick());
        for (const workout of workouts)
          context.wellness.putWorkout(owner, { ...workout, source: provider.source }, clock);
      });
      return c.json({ synced: workouts.length });
    })
    .post('/:provider/workouts/:id/gps', async (c) => {
      const [owner, provider, id] = [c.get('owner'), providerOf(c), c.req.param('id')];
      const link = linkOf(owner, provider);
      // The route belongs to a workout that is already stored, so the workouts have to be synced
      // first.
      const workout =
        context.wellness.workout(owner, provider.source, id) ?? refuse('server.workout_gone', 404);
      const gps_data = await explained(
        provider,
        async () => provider.route?.(links.access(link.id, provider), id) ?? [],
      );
      // With a stored maximum of 150 and points of 148, 162 and none, the peak is 162. If no heart
      // rate is known at all, it is 0, which is stored as null below.
      const peak = Math.max(workout.max_hr ?? 0, ...gps_data.map(({ hr }) => hr ?? 0));
      // The route is stored with the workout, so that every device gets it.
      const { sql } = context;
      // Without points the stored workout stays as it is, so an empty answer can't wipe out a
      // route that is already there.
      if (gps_data.length)
        sql.write(() =>
          context.wellness.putWorkout(
            owner,
            { ...workout, gps_data, max_hr: peak || null },
            clockOf(sql.tick()),
          ),
        );
      return c.json({ gps_data });
    });
  return { open, own };
}
