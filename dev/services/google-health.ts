/*
 * Plays Google's sign-in and health endpoints, with made-up readings behind them. People allow an
 * app on the consent pages, the app trades its code for tokens, and each request for data must
 * bring an access token that leads back to a grant. The grant gives the account and the scopes,
 * and the path gives the type of data and the operation. From there the tables for sums and daily
 * values turn our metrics into Google's fields. Grants, codes and recent requests live in memory,
 * so they are gone after a restart.
 */
import { createHash } from 'node:crypto';
import { Hono, type Context } from 'hono';
import { addDays, noonOf } from '@/domain/dates';
import { DAY, HOUR, MINUTE, SECOND } from '@/domain/lengths-of-time';
import type { DateKey } from '@/domain/records';
import { GOOGLE_SCOPES } from '@/domain/wellness/access';
import { hoursOver, measured, recordedWorkout } from '../made-up/measured';
import { livedDay, type SleepStretch } from '../made-up/person';
import { trackOf } from '../made-up/track';
import { bearerIn, Consent, isReachable, type Grant } from './consent';

const WEEK = 7 * DAY;
const HALF_A_YEAR = 183 * DAY;
const PER_MINUTE = 300;

const SCOPES = Object.values(GOOGLE_SCOPES);
/** Returns the permission that somebody has to give for a type of data. */
function scopeOf(type: string): string {
  if (type === 'sleep') return GOOGLE_SCOPES.sleep;
  // All `daily-` types count as health, except `daily-vo2-max`, which falls to activity like
  // `steps`. Unknown types also end up there and are turned away later.
  const isOfBody = /^(heart-rate|daily-(?!vo2-max).*)$/.test(type);
  return isOfBody ? GOOGLE_SCOPES.health : GOOGLE_SCOPES.activity;
}

/**
 * A metric without a reading is undefined. Its day is then left out of the answer instead of being
 * sent as zero.
 */
type Values = Record<string, number | undefined>;
/**
 * Google's JSON carries 64-bit integers as strings, so counts are rounded and sent as text.
 */
const whole = (value: number) => String(Math.round(value));

/**
 * What is added up for each day, by the type of data: the longest range of a request, our metric,
 * and the fields of the answer.
 */
const SUMS: Record<string, [days: number, metric: string, fields: (value: number) => object]> = {
  steps: [90, 'steps', (value) => ({ countSum: whole(value) })],
  distance: [90, 'distance_km', (value) => ({ millimetersSum: whole(value * 1e6) })],
  floors: [90, 'floors', (value) => ({ countSum: whole(value) })],
  'total-calories': [14, 'calories_out', (value) => ({ kcalSum: value })],
  'active-minutes': [
    14,
    'active_minutes',
    (value) => ({
      activeMinutesRollupByActivityLevel: [
        { activityLevel: 'LIGHT', activeMinutesSum: '90' },
        { activityLevel: 'MODERATE', activeMinutesSum: whole(value - Math.floor(value / 3)) },
        { activityLevel: 'VIGOROUS', activeMinutesSum: whole(Math.floor(value / 3)) },
      ],
    }),
  ],
  'active-zone-minutes': [
    90,
    'active_zone_minutes',
    (value) => ({ sumInFatBurnHeartZone: whole(value - 1), sumInPeakHeartZone: '1' }),
  ],
  'heart-rate': [14, 'resting_hr', (value) => ({ beatsPerMinuteAvg: value + 14.5 })],
};

/** In degrees Celsius. The skin usually has this temperature at night. */
const USUAL = 33.4;
/**
 * Gives our metric for each daily type, and the fields that stand beside its date. A skin
 * temperature variation of 0.3 goes out as about 33.7 with a baseline of 33.4, so a reader must
 * subtract to get it back.
 */
const DAILY: Record<string, [metric: string, fields: (value: number) => object]> = {
  'daily-resting-heart-rate': ['resting_hr', (value) => ({ beatsPerMinute: whole(value) })],
  'daily-heart-rate-variability': [
    'hrv_daily_rmssd',
    (value) => ({ averageHeartRateVariabilityMilliseconds: value }),
  ],
  'daily-oxygen-saturation': ['spo2_avg', (value) => ({ averagePercentage: value })],
  'daily-respiratory-rate': ['respiratory_rate', (value) => ({ breathsPerMinute: value })],
  'daily-sleep-temperature-derivations': [
    'skin_temp_variation',
    (value) => ({
      nightlyTemperatureCelsius: USUAL + value,
      baselineTemperatureCelsius: USUAL,
    }),
  ],
  'daily-vo2-max': ['vo2_max', (value) => ({ vo2Max: value })],
};

/**
 * Makes the name of the field from the type: `daily-vo2-max` becomes `dailyVo2Max`.
 */
const fieldOf = (type: string) => type.replace(/-(\w)/g, (_, letter) => letter.toUpperCase());
const dateFields = (date: DateKey) => {
  const [year, month, day] = date.split('-').map(Number);
  return { year, month, day };
};
/**
 * The padding matters, because these keys are compared as strings: month 3 must become `03` to
 * come before `10`.
 */
const keyOf = ({ year, month, day }: Record<string, number>) =>
  [year, month, day].map((part) => String(part).padStart(2, '0')).join('-');

/**
 * Minutes count from local midnight and may leave the day: -30 is 23:30 on the evening before, and
 * 1500 is 01:00 on the next day.
 */
const momentAt = (date: DateKey, minute: number) =>
  new Date(noonOf(date).setHours(0, minute, 0, 0));
/** Returns a time of day in Google's form, which leaves out hours and minutes that are zero. */
function civil(moment: Date) {
  // Spreading a zero adds no field, so midnight has an empty `time` and 07:00 has only `hours`.
  const [hours, minutes] = [moment.getHours(), moment.getMinutes()];
  return {
    date: { year: moment.getFullYear(), month: moment.getMonth() + 1, day: moment.getDate() },
    time: { ...(hours && { hours }), ...(minutes && { minutes }) },
  };
}
const ends = (date: DateKey, { from, to }: { from: number; to: number }) => {
  const [start, end] = [momentAt(date, from), momentAt(date, to)];
  // `getTimezoneOffset` counts minutes and is negative east of Greenwich, so the sign is turned:
  // -120 becomes `7200s`. Start and end each get their own offset, since the clocks may change in
  // between.
  const offset = (moment: Date) => `${-moment.getTimezoneOffset() * 60}s`;
  return {
    startTime: start.toISOString(),
    startUtcOffset: offset(start),
    endTime: end.toISOString(),
    endUtcOffset: offset(end),
    civilStartTime: civil(start),
    civilEndTime: civil(end),
  };
};

/** Google leaves out times awake of less than five minutes from the stages of a night. */
const isShort = ({ stage, from, to }: SleepStretch) => stage === 'AWAKE' && to - from < 5;

/**
 * Makes one data point of a night, or none if there is no sleep duration. Short times awake are
 * listed apart from the stages, and the summary counts them as sleep.
 */
function nightOf(account: number, date: DateKey, values: Values) {
  if (values.sleep_duration_min === undefined) return [];
  const { night } = livedDay(account, date);
  const span = (one: SleepStretch) => {
    const { startTime, endTime } = ends(date, one);
    return { startTime, endTime, type: one.stage };
  };
  // The stretch before a short awakening is extended over it, so that no gap is left. LIGHT from
  // 100 to 130, AWAKE to 133 and REM to 160 become LIGHT from 100 to 133 and REM from 133 to 160.
  const stages = night.flatMap((one, place) =>
    isShort(one)
      ? []
      : [
          {
            ...one,
            to: night[place + 1] && isShort(night[place + 1]!) ? night[place + 1]!.to : one.to,
          },
        ],
  );
  // Adds up the original stretches, not the extended ones, so the sums for the stages don't
  // include short awakenings.
  const minutes = (stage: string) =>
    night.reduce((sum, one) => sum + (one.stage === stage ? one.to - one.from : 0), 0);
  // These minutes move from awake to asleep. With 420 minutes of sleep and 30 awake, 8 of them in
  // short awakenings, the summary says 428 and 22.
  const restless = night.filter(isShort).reduce((sum, { from, to }) => sum + to - from, 0);
  const sleep = {
    type: 'STAGES',
    interval: ends(date, { from: night[0]!.from, to: night.at(-1)!.to }),
    stages: stages.map(span),
    shortAwakenings: night.filter(isShort).map(span),
    summary: {
      minutesInSleepPeriod: whole(night.at(-1)!.to - night[0]!.from),
      minutesAsleep: whole(values.sleep_duration_min + restless),
      minutesAwake: whole(minutes('AWAKE') - restless),
      stagesSummary: ['DEEP', 'LIGHT', 'REM'].map((type) => ({
        type,
        minutes: whole(minutes(type)),
      })),
    },
    metadata: { mainSleep: true, processed: true, stagesStatus: 'SUCCEEDED' },
  };
  // The date is the id, so the same night has the same name in every answer.
  return [{ dataPointName: `users/1/dataTypes/sleep/dataPoints/${date}`, sleep }];
}

function exerciseOf(account: number, date: DateKey) {
  const workout = recordedWorkout(account, date, hoursOver(date));
  if (!workout) return [];
  // A distance is what marks a run with a route. Without one, the workout is named as strength
  // training and has neither `hasGps` nor a distance.
  const exercise = {
    exerciseType: workout.type.toUpperCase(),
    displayName: workout.km ? 'Laufen' : 'Krafttraining',
    interval: ends(date, workout),
    activeDuration: `${(workout.to - workout.from) * 60}s`,
    exerciseMetadata: workout.km ? { hasGps: true } : {},
    metricsSummary: {
      caloriesKcal: workout.kcal,
      ...(workout.km && { distanceMillimeters: Math.round(workout.km * 1e6) }),
      steps: whole(workout.steps),
      averageHeartRateBeatsPerMinute: whole(workout.heartRate),
    },
  };
  // The id holds the digits of the date between `90` and eight zeros. The export of the route
  // reads the date back out of it, so both forms must change together.
  const id = `90${date.replaceAll('-', '')}00000000`;
  return [{ dataPointName: `users/1/dataTypes/exercise/dataPoints/${id}`, exercise }];
}

/** Returns a route as a TCX file. Some points have no position, as under trees. */
function tcxOf(account: number, date: DateKey): string {
  // The day must have a workout. The ids that `exerciseOf` hands out belong to such days.
  const { from, to } = livedDay(account, date).workout!;
  const track = trackOf(account, date);
  const points = track.map(({ lat, lng, hr }, place) => {
    // The points are spread evenly over the workout. With 200 points between minutes 600 and 640,
    // the one at place 50 falls on minute 610.
    const time = momentAt(date, from + ((to - from) * place) / track.length).toISOString();
    // The points at places 49, 99 and so on keep their time and heart rate but have no position.
    const position =
      place % 50 === 49
        ? ''
        : `<Position><LatitudeDegrees>${lat}</LatitudeDegrees><LongitudeDegrees>${lng}</LongitudeDegrees></Position>`;
    return `<Trackpoint><Time>${time}</Time>${position}<HeartRateBpm><Value>${hr}</Value></HeartRateBpm></Trackpoint>`;
  });
  return `<?xml version="1.0" encoding="UTF-8"?>
<TrainingCenterDatabase><Activities><Activity Sport="Running"><Lap><Track>
${points.join('\n')}
</Track></Lap></Activity></Activities></TrainingCenterDatabase>`;
}

/** Google's interface for Fitbit's readings. */
export function googleHealth() {
  const consent = new Consent('Google', 10 * MINUTE, {
    refusalOf: async (redirect) =>
      isReachable(redirect) ? undefined : 'This address needs https, or to be on localhost.',
    // A single unknown scope is enough to refuse the whole question.
    problemOf: ({ scope = '' }) =>
      scope.split(' ').every((one) => SCOPES.includes(one)) ? undefined : 'invalid_scope',
    hasBoxes: true,
    // Decides whether the app gets a refresh token. It must ask for both offline access and the
    // consent prompt; otherwise it gets an access token alone.
    isLasting: ({ access_type, prompt }) => access_type === 'offline' && prompt === 'consent',
  });
  let asked: { grant: Grant; at: number }[] = [];

  // The cast only satisfies Hono's types; the answer is sent with the real `code`.
  const fail = (c: Context, code: number, status: string, message = status, reason?: string) =>
    c.json({ error: { code, message, status, details: reason ? [{ reason }] : [] } }, code as 400);

  const valuesOf = ({ account }: Grant, date: DateKey): Values =>
    measured('fitbit', account, date, hoursOver(date));

  function dailySums(c: Context, grant: Grant, type: string, body: Record<string, never>) {
    const { range, windowSizeDays } = body as {
      range?: Record<'start' | 'end', { date: Record<string, number> }>;
      windowSizeDays?: number;
    };
    // A type that has no sums leaves `days` undefined and is refused on the next line.
    const [days, metric, fields] = SUMS[type] ?? [];
    if (!days || !range || windowSizeDays !== 1) return fail(c, 400, 'INVALID_ARGUMENT');
    const [from, end] = [keyOf(range.start.date), keyOf(range.end.date)];
    // The end is exclusive and a range of exactly the longest length passes: with a limit of 14
    // days, one that starts on the 1st may end on the 15th.
    if (addDays(from, days) < end) return fail(c, 400, 'INVALID_ARGUMENT', 'The range is too long');
    const points = [];
    for (let date = from; date < end; date = addDays(date, 1)) {
      const value = valuesOf(grant, date)[metric!];
      if (value !== undefined)
        points.push({
          civilStartTime: { date: dateFields(date), time: {} },
          civilEndTime: { date: dateFields(addDays(date, 1)), time: {} },
          [fieldOf(type)]: fields!(value),
        });
    }
    return c.json({ rollupDataPoints: points });
  }

  function entriesOn(grant: Grant, type: string, date: DateKey): object[] {
    const values = valuesOf(grant, date);
    if (type === 'sleep') return nightOf(grant.account, date, values);
    if (type === 'exercise') return exerciseOf(grant.account, date);
    // The `!` relies on `entries`, which lets through only types that are in `FILTERED` or
    // `DAILY`.
    const [metric, fields] = DAILY[type]!;
    const value = values[metric];
    return value === undefined
      ? []
      : [{ [fieldOf(type)]: { date: dateFields(date), ...fields(value) } }];
  }

  const FILTERED: Record<string, string> = {
    sleep: 'sleep.interval.civil_end_time',
    exercise: 'exercise.interval.civil_start_time',
  };
  function entries(c: Context, grant: Grant, type: string) {
    const { filter = '', pageSize = '1440', pageToken = '0' } = c.req.query();
    // Nights are filtered by their end and workouts by their start. Every other type uses its own
    // name, such as `daily_vo2_max.date`.
    const field = FILTERED[type] ?? `${type.replaceAll('-', '_')}.date`;
    // If the filter has another form, `one` and `other` stay undefined, and the check below
    // refuses the request.
    const [, one, from = '', other, end = ''] =
      /^(\S+) >= "([\d-]{10})" AND (\S+) < "([\d-]{10})"$/.exec(filter) ?? [];
    const isKnown = type in FILTERED || type in DAILY;
    if (!isKnown || one !== field || other !== field || (type in FILTERED && Number(pageSize) > 25))
      return fail(c, 400, 'INVALID_ARGUMENT');
    const found = [];
    // Goes backwards from the day before `end`, so the newest entries come first.
    for (let date = addDays(end, -1); date >= from; date = addDays(date, -1))
      found.push(...entriesOn(grant, type, date));
    // The page token is a position in the list. With 60 entries and a page size of 25, the tokens
    // are `25` and `50`, and then an empty one ends the paging.
    const next = Number(pageToken) + Number(pageSize);
    return c.json({
      dataPoints: found.slice(Number(pageToken), next),
      nextPageToken: next < found.length ? String(next) : '',
    });
  }

  return new Hono()
    .route('/console', consent.console())
    .route('/account', consent.account())
    .route('/o/oauth2/v2/auth', consent.ask())
    .post('/token', async (c) => {
      const form = await c.req.parseBody();
      const app = consent.appOf(form);
      if (!app) return c.json({ error: 'invalid_client' }, 401);
      const isNew = form.grant_type === 'authorization_code';
      // Asking for the grant uses up the code, even if the verifier turns out to be wrong. A
      // second attempt needs a new code.
      const asked = isNew ? consent.grantFor(app, form.code, form.redirect_uri) : undefined;
      const challenge = createHash('sha256').update(String(form.code_verifier)).digest('base64url');
      const grant = isNew ? asked?.grant : consent.by('refresh', form.refresh_token);
      // The verifier counts only if the app sent a challenge at the start. When refreshing,
      // `asked` is undefined and there is nothing to compare.
      if (!grant || (asked?.challenge && asked.challenge !== challenge))
        return c.json(
          { error: 'invalid_grant', error_description: 'Token has been expired or revoked.' },
          400,
        );
      // Only the trade of a code makes a refresh token. Refreshing returns a new access token and
      // doesn't prolong the refresh token, so people must be asked again after a week, or after
      // half a year if the app is published.
      const lasts = app.isPublished ? HALF_A_YEAR : WEEK;
      return c.json({
        access_token: Consent.token(grant.access, HOUR),
        expires_in: 3599,
        token_type: 'Bearer',
        scope: grant.scope,
        ...(isNew && grant.isLasting && { refresh_token: Consent.token(grant.refresh, lasts) }),
        ...(isNew && !app.isPublished && { refresh_token_expires_in: WEEK / SECOND }),
      });
    })
    .post('/revoke', async (c) => {
      // Taking the grant away also ends its access tokens, because `by` searches only the grants
      // that remain. An unknown token removes nothing.
      const grant = consent.by('refresh', (await c.req.parseBody()).token);
      consent.revoke(grant);
      return grant ? c.body(null, 200) : c.json({ error: 'invalid_token' }, 400);
    })
    .all('/v4/users/me/*', async (c) => {
      const grant = consent.by('access', bearerIn(c));
      if (!grant) return fail(c, 401, 'UNAUTHENTICATED');
      asked = asked.filter(({ at }) => at > Date.now() - MINUTE);
      asked.push({ grant, at: Date.now() });
      // The request has already been counted here, so the 301st within a minute is refused, and
      // refused ones count towards the limit too.
      if (asked.filter((one) => one.grant === grant).length > PER_MINUTE)
        return fail(c, 429, 'RESOURCE_EXHAUSTED');
      const path = c.req.path.split('/users/me/')[1]!;
      // The identity needs a valid token but no particular scope, so it is answered before the
      // scopes are checked.
      if (path === 'identity')
        return c.json({
          name: 'users/me/identity',
          healthUserId: `11${grant.account}`,
          legacyUserId: `FIT${grant.account}`,
        });
      // `dataTypes/steps/dataPoints:dailyRollUp` gives the type `steps` and the operation
      // `:dailyRollUp`.
      const [, type = '', what] = /^dataTypes\/([\w-]+)\/dataPoints(.*)$/.exec(path) ?? [];
      // A route shows where somebody was, so its export needs the scope for places as well as the
      // one for the type.
      const wanted = [scopeOf(type), ...(what?.includes('Tcx') ? [GOOGLE_SCOPES.places] : [])];
      if (!wanted.every((one) => grant.scope.includes(one)))
        return fail(
          c,
          403,
          'PERMISSION_DENIED',
          'Request had insufficient authentication scopes.',
          'ACCESS_TOKEN_SCOPE_INSUFFICIENT',
        );
      const [, workout] = /^\/90(\d{8})0+:exportExerciseTcx$/.exec(what ?? '') ?? [];
      if (workout) {
        const date = workout.replace(/(....)(..)(..)/, '$1-$2-$3');
        return c.body(tcxOf(grant.account, date), 200, { 'Content-Type': 'application/xml' });
      }
      if (what === ':reconcile') return entries(c, grant, type);
      if (what === ':dailyRollUp') return dailySums(c, grant, type, await c.req.json());
      if (what === ':rollUp') {
        const { range } = await c.req.json();
        const day = new Date(range.startTime);
        // Looks only at the local day on which the range starts, not at its end. Without a workout
        // on that day the maximum is 90.
        const run = recordedWorkout(grant.account, keyOf(civil(day).date));
        return c.json({
          rollupDataPoints: [{ heartRate: { beatsPerMinuteMax: run?.maxHeartRate ?? 90 } }],
        });
      }
      return fail(c, 404, 'NOT_FOUND');
    });
}
