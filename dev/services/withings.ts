/*
 * Plays Withings' web interface with made-up weighings: pages for consent, an endpoint for tokens
 * and one for measurements. `withings` builds the app, and its handlers share one `Consent`, a set
 * of nonces and a list of request times, all in memory. A caller gets a code through the consent
 * page, trades it for tokens at `/v2/oauth2`, and then asks `/measure` with the access token.
 * `groupsOf` turns a made-up day into Withings' groups of measures.
 */
import { createHmac, randomUUID } from 'node:crypto';
import { Hono, type Context } from 'hono';
import { addDays, localDateStr, noonOf } from '@/domain/dates';
import { DAY, HOUR, MINUTE, SECOND } from '@/domain/lengths-of-time';
import type { DateKey } from '@/domain/records';
import { hoursOver, measured } from '../made-up/measured';
import { livedDay } from '../made-up/person';
import { bearerIn, Consent, isReachable, type RegisteredApp, type Grant } from './consent';

const ACCESS = 3 * HOUR;
const REFRESH = 365 * DAY;
const GRACE = 8 * HOUR;
const PER_MINUTE = 120;
/**
 * If both people of `onScale` were weighed, a day gives six groups, so a page can end in the
 * middle of a day.
 */
const GROUPS_A_PAGE = 100;

/** Withings' types of measures by our metrics, for the whole body. */
const TYPES: Record<string, number> = {
  weight_kg: 1,
  lean_mass_kg: 5,
  body_fat_pct: 6,
  fat_mass_kg: 8,
  muscle_mass_kg: 76,
  bone_mass_kg: 88,
  extracellular_water_kg: 168,
  intracellular_water_kg: 169,
  visceral_fat: 170,
  vascular_age: 155,
  basal_metabolic_rate: 226,
  metabolic_age: 227,
};
const NERVES: Record<string, number> = {
  nerve_health_score: 167,
  eda_feet: 196,
  pulse_wave_velocity: 91,
};
/**
 * The keys are also part of the metrics' names: `right_arm` leads to `muscle_mass_right_arm_kg`.
 */
const PARTS = { right_arm: 2, left_arm: 3, left_leg: 10, right_leg: 11, torso: 12 };

/**
 * Values travel as whole numbers with a power of ten: 72.35 becomes `value` 72350 with `unit` -3.
 * Without a position the field is left out.
 */
const measure = (type: number, value: number, position?: number) => ({
  type,
  value: Math.round(value * 1000),
  unit: -3,
  algo: 0,
  fm: 3,
  ...(position && { position }),
});
type Measure = ReturnType<typeof measure>;

/** Returns the measurements of a day. One weighing comes in several groups. */
function groupsOf(account: number, day: DateKey, attrib = 0) {
  const values = measured('withings', account, day, hoursOver(day));
  // A day without a weight has no groups. The `!` on `weighing` in the next line relies on this.
  if (!values.weight_kg) return [];
  const { at } = livedDay(account, day).weighing!;
  // `at` counts minutes from midnight, and `setHours` carries them over into hours: 435 is 7:15
  // local time. It returns milliseconds, and Withings wants seconds.
  const date = noonOf(day).setHours(0, at, 0, 0) / 1000;
  const of = (types: Record<string, number>) =>
    Object.entries(types).map(([metric, type]) => measure(type, values[metric]!));
  const segments = Object.entries(PARTS).flatMap(([part, position]) => [
    measure(175, values[`muscle_mass_${part}_kg`]!, position),
    measure(173, values[`lean_mass_${part}_kg`]!, position),
  ]);
  // The percentage becomes kilograms: 55 % of 80 kg are 44 kg.
  const water = measure(77, (values.body_water_pct! * values.weight_kg) / 100);
  const heart = [measure(11, values.ecg_heart_rate!), { ...measure(130, 0), value: 9, unit: 0 }];
  return [[...of(TYPES), water, ...segments], of(NERVES), heart].map((measures, place) => ({
    grpid: date + account * 10 + place,
    attrib,
    date,
    created: date,
    modified: date,
    category: 1,
    deviceid: 'd9',
    model: 'Body Scan',
    modelid: 10,
    comment: null,
    measures: measures as Measure[],
  }));
}

/**
 * Returns all measurements of a day. A household shares the scale, and now and then it takes
 * somebody else's weight for this person's.
 */
const onScale = (account: number, day: DateKey) => [
  ...groupsOf(account, day),
  ...groupsOf(account + 1, day, 1),
];

/** Withings' interface for people's weights. */
export function withings() {
  const consent = new Consent('Withings', 30_000, {
    async refusalOf(redirect) {
      if (!isReachable(redirect)) return 'This address needs https, or to be on localhost.';
      // A failed connection and an answer that isn't a success are treated alike. `undefined`
      // means that the address is accepted.
      const answer = await fetch(redirect, { method: 'HEAD' }).catch(() => null);
      return answer?.ok ? undefined : 'Nobody answers at this address.';
    },
    // All others are for partners with a contract.
    problemOf: ({ scope }) => (scope === 'user.metrics' ? undefined : 'invalid_scope'),
  });
  const nonces = new Set<string>();
  // The times of calls to `/measure` in the last minute, for all grants together.
  let asked: number[] = [];

  const say = (c: Context, body: object) => c.json({ status: 0, body });
  // The HTTP status stays 200 even for errors, so callers have to look at `status` in the body.
  const refuse = (c: Context, status: number, error: string) =>
    c.json({ status, body: {}, error: `XRequestID: 1 ${error}` });
  // The parts are joined by commas before hashing, as in `getnonce,ID,TIMESTAMP`, so their order
  // matters.
  const sign = (app: RegisteredApp, ...parts: unknown[]) =>
    createHmac('sha256', app.secret).update(parts.join()).digest('hex');

  /** Makes new tokens. Each renewal gives a new refresh token, and the old one ends soon. */
  function tokensFor(grant: Grant) {
    // This comes before the new token is made, which would otherwise be cut to eight hours too.
    // `Math.min` keeps a further renewal from giving an old token more time.
    for (const [token, until] of grant.refresh)
      grant.refresh.set(token, Math.min(until, Date.now() + GRACE));
    return {
      userid: String(2040 + grant.account),
      access_token: Consent.token(grant.access, ACCESS),
      refresh_token: Consent.token(grant.refresh, REFRESH),
      expires_in: ACCESS / SECOND,
      scope: grant.scope,
      csrf_token: 'c3',
      token_type: 'Bearer',
    };
  }
  // Whoever uses the newest access token has received the last renewal, so the older refresh
  // tokens end at once. This relies on a `Map` keeping its keys in the order they were added.
  function noteUse(grant: Grant, access: string): void {
    const isNewest = [...grant.access.keys()].at(-1) === access;
    if (isNewest)
      for (const token of [...grant.refresh.keys()].slice(0, -1)) grant.refresh.delete(token);
  }

  return new Hono()
    .route('/dashboard', consent.console())
    .route('/account', consent.account())
    .route('/oauth2_user/authorize2', consent.ask())
    .post('/v2/signature', async (c) => {
      const form = await c.req.parseBody();
      const app = consent.known(form.client_id);
      if (!app || form.signature !== sign(app, 'getnonce', app.id, form.timestamp))
        return refuse(c, 503, 'Invalid Params: invalid signature');
      const nonce = randomUUID();
      nonces.add(nonce);
      return say(c, { nonce });
    })
    .post('/v2/oauth2', async (c) => {
      const form = await c.req.parseBody();
      if (form.action === 'revoke') {
        const app = consent.known(form.client_id);
        const isSigned = app && form.signature === sign(app, 'revoke', app.id, form.nonce);
        // The nonce is used up only if the signature is right, and it works for one revocation.
        if (!isSigned || !nonces.delete(String(form.nonce)))
          return refuse(c, 503, 'Invalid Params');
        for (const grant of consent.of(Number(form.userid) - 2040)) consent.revoke(grant);
        return say(c, {});
      }
      const app = consent.appOf(form);
      if (!app) return refuse(c, 503, 'Invalid Params: invalid client_id/client_secret');
      const grant =
        form.grant_type === 'authorization_code'
          ? consent.grantFor(app, form.code, form.redirect_uri)?.grant
          : consent.by('refresh', form.refresh_token);
      if (!grant) return refuse(c, 503, `Invalid Params: invalid ${form.grant_type}`);
      return say(c, tokensFor(grant));
    })
    .post('/measure', async (c) => {
      const token = bearerIn(c) ?? '';
      const grant = consent.by('access', token);
      if (!grant) return refuse(c, 401, 'The access token provided is invalid');
      noteUse(grant, token);
      asked = asked.filter((at) => at > Date.now() - MINUTE);
      // `push` returns the new length, so the 121st call within a minute is refused. Refused calls
      // count as well.
      if (asked.push(Date.now()) > PER_MINUTE) return refuse(c, 601, 'Too Many Requests');
      const form = await c.req.parseBody();
      const { startdate, enddate, lastupdate, offset = 0 } = form;
      if (form.action !== 'getmeas' || !startdate || !enddate || lastupdate)
        return refuse(c, 503, 'Invalid Params');
      const dayOf = (seconds: unknown) => localDateStr(new Date(Number(seconds) * 1000));
      const groups = [];
      // Goes from the newest day to the oldest, both ends included. Whole days are returned,
      // whatever the time of day in `startdate`.
      for (let day = dayOf(enddate); day >= dayOf(startdate); day = addDays(day, -1))
        groups.push(...onScale(grant.account, day));
      const end = Number(offset) + GROUPS_A_PAGE;
      const wanted = String(form.meastypes).split(',').map(Number);
      // With 250 groups the first page says `more: 1, offset: 100`, and the third says `more: 0`.
      // Types are filtered after the cut, so a group can come with no measures, and offsets don't
      // depend on `meastypes`.
      return say(c, {
        updatetime: Math.floor(Date.now() / 1000),
        timezone: new Intl.DateTimeFormat().resolvedOptions().timeZone,
        ...(end < groups.length ? { more: 1, offset: end } : { more: 0, offset: 0 }),
        measuregrps: groups.slice(Number(offset), end).map((group) => ({
          ...group,
          measures: group.measures.filter(({ type }) => wanted.includes(type)),
        })),
      });
    });
}
