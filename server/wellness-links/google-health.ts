/*
 * Reads a person's daily metrics, nights and workouts from Google's health interface, and connects
 * their account through OAuth. The plain functions at the top turn Google's fields into the app's
 * metrics without sending anything; `googleHealth` wraps them in requests and returns the
 * provider. Requests for readings run through `get` and `call`, which borrow a token from
 * `access.ask`, repeat after outages and turn refusals into a `Trouble`. `read` starts one job for
 * each granted type of data and part of the span, waits for them all, and merges their answers by
 * day. People sign in with `begin` and then `finish`, which needs the verifier that `begin`
 * returned.
 */
import * as oidc from 'openid-client';
import { addDays } from '@/domain/dates';
import type { DateKey } from '@/domain/records';
import type { Services } from '@/domain/services';
import { restAfter } from '@/domain/too-many-requests';
import { GOOGLE_SCOPES } from '@/domain/wellness/access';
import type { StageSpan } from '@/domain/wellness/night-sessions';
import { analyzeSleepStages, timeline } from '@/domain/wellness/night-stages';
import {
  askProvider,
  Trouble,
  type ReadingAccess,
  type ClientApp,
  type FoundWorkout,
  type WatchProvider,
  type DaySpan,
  type Tokens,
  type MetricValues,
} from './watch-provider';
import { readTrack } from './track';

const { activity: ACTIVITY, health: HEALTH, sleep: SLEEP, places: PLACES } = GOOGLE_SCOPES;

/** Google sends whole numbers as texts, and leaves out fields without a value. */
type Fields = Record<string, string | number | null | undefined>;
/**
 * An empty text has to be caught here, because `Number('')` is 0 and would pass for a real
 * reading. A '0' from Google stays 0, so callers can tell "none" from "not known".
 */
const amount = (value: unknown): number | undefined =>
  value === undefined || value === null || value === '' ? undefined : Number(value);
/** Converts a value to another unit, without rounding errors. */
const times = (value: unknown, factor: number): number | undefined => {
  const known = amount(value);
  // Six decimals are enough to drop the noise of binary fractions. For example, 100 seconds times
  // 1/60 gives 1.666667.
  return known === undefined ? undefined : Number((known * factor).toFixed(6));
};
/** Adds up the parts that have a value. Returns undefined if none has. */
function sumOf(parts: unknown[]): number | undefined {
  // Zero is a value here: ['0', null] adds up to 0, but [null, undefined] gives undefined.
  // `activeMinutes` relies on that difference.
  const known = parts.map(amount).filter((part) => part !== undefined);
  return known.length ? known.reduce((sum, part) => sum + part, 0) : undefined;
}

/**
 * A date and time as a local clock showed them, without a zone. `time` and its parts may be
 * missing, and `clockAt` then takes them as 0, so a missing `time` means midnight.
 */
interface CivilTime {
  date: { year: number; month: number; day: number };
  time?: { hours?: number; minutes?: number };
}
interface Interval {
  startTime: string;
  endTime: string;
  startUtcOffset?: string;
  endUtcOffset?: string;
  civilStartTime?: CivilTime;
  civilEndTime?: CivilTime;
}

const two = (value: number) => String(value).padStart(2, '0');
/**
 * Month and day are padded because these keys are compared as texts, as in `partsOf`: '2024-09-30'
 * must come before '2024-10-01'.
 */
const dateKey = ({ year, month, day }: CivilTime['date']): DateKey =>
  `${year}-${two(month)}-${two(day)}`;
function dateOf(date: DateKey): CivilTime['date'] {
  const [year, month, day] = date.split('-').map(Number);
  return { year: year!, month: month!, day: day! };
}
/**
 * `parseFloat` stops at the unit, so '3.5s' gives 3.5 and '-18000s' gives -18000. An undefined
 * duration counts as 0.
 */
const secondsOf = (duration = '0s') => parseFloat(duration);

/** Returns what the clock showed where the person was. */
function clockAt(interval: Interval, end: 'start' | 'end'): { date: DateKey; minute: number } {
  const civil = end === 'start' ? interval.civilStartTime : interval.civilEndTime;
  if (civil) {
    const { hours = 0, minutes = 0 } = civil.time ?? {};
    return { date: dateKey(civil.date), minute: hours * 60 + minutes };
  }
  // Without a civil time, the instant is moved by the offset and then read as UTC, so the server's
  // own zone plays no part. 23:30 UTC on 1 May with an offset of '7200s' becomes 2 May, minute 90.
  const ahead = secondsOf(interval[`${end}UtcOffset`]) * 1000;
  const shown = new Date(Date.parse(interval[`${end}Time`]) + ahead);
  return {
    date: shown.toISOString().slice(0, 10),
    minute: shown.getUTCHours() * 60 + shown.getUTCMinutes(),
  };
}

type Level = Fields & { activityLevel?: string; activityLevelType?: string };
/**
 * Takes one field from the entries with a wanted level, which may stand under either of two names.
 * If no entry matches, the list is empty, and `sumOf` makes undefined of it instead of 0.
 */
const levelsIn = (levels: unknown, field: string, wanted: string[]) =>
  ((levels ?? []) as Level[])
    .filter((one) => wanted.includes(one.activityLevel ?? one.activityLevelType ?? ''))
    .map((one) => one[field]);

interface Sum {
  scope: string;
  /** The most days that one request may ask for. */
  days: number;
  /**
   * Gets the contents of the type's own field for one day, or an empty object if the day lacks it.
   * It therefore has to cope with missing fields.
   */
  metrics: (sum: Fields) => MetricValues;
}

/** The types of data that Google adds up for each day. */
const SUMS: Record<string, Sum> = {
  steps: {
    scope: ACTIVITY,
    days: 90,
    metrics: ({ countSum }) => ({ steps: amount(countSum) }),
  },
  distance: {
    scope: ACTIVITY,
    days: 90,
    metrics: ({ millimetersSum }) => ({ distance_km: times(millimetersSum, 1e-6) }),
  },
  floors: {
    scope: ACTIVITY,
    days: 90,
    metrics: ({ countSum }) => ({ floors: amount(countSum) }),
  },
  'total-calories': {
    scope: ACTIVITY,
    days: 14,
    metrics: ({ kcalSum }) => ({ calories_out: amount(kcalSum) }),
  },
  'active-minutes': {
    scope: ACTIVITY,
    days: 14,
    metrics: ({ activeMinutesRollupByActivityLevel: levels }) => ({
      active_minutes: sumOf(levelsIn(levels, 'activeMinutesSum', ['MODERATE', 'VIGOROUS'])),
    }),
  },
  'active-zone-minutes': {
    scope: ACTIVITY,
    days: 90,
    metrics: (zones) => ({
      active_zone_minutes: sumOf([
        zones.sumInFatBurnHeartZone,
        zones.sumInCardioHeartZone,
        zones.sumInPeakHeartZone,
      ]),
    }),
  },
  'heart-rate': {
    scope: HEALTH,
    days: 14,
    metrics: ({ beatsPerMinuteAvg }) => ({ avg_heart_rate: amount(beatsPerMinuteAvg) }),
  },
};

/** Replaces `active-minutes`, which not every watch records. */
const LEVELS: Sum = {
  scope: ACTIVITY,
  days: 14,
  // The levels come with durations such as '600s', not with minutes. '600s' and '300s' add up to
  // 900 seconds, which gives 15 minutes.
  metrics({ activityLevelRollupsByActivityLevelType: levels }) {
    const active = levelsIn(levels, 'totalDuration', ['MODERATELY_ACTIVE', 'VERY_ACTIVE']);
    return { active_minutes: times(sumOf(active.map((one) => secondsOf(String(one)))), 1 / 60) };
  },
};

/** The types of data that have one value a day. The fitness is one of them that counts as activity. */
const FITNESS = 'daily-vo2-max';
/**
 * Maps one day's entry of each type to metrics. `read` asks for these types under the health
 * scope, except for `FITNESS`, so another type that counts as activity needs a change there too.
 */
const DAILY: Record<string, (day: Fields) => MetricValues> = {
  'daily-resting-heart-rate': ({ beatsPerMinute }) => ({ resting_hr: amount(beatsPerMinute) }),
  'daily-heart-rate-variability': (day) => ({
    hrv_daily_rmssd: amount(day.averageHeartRateVariabilityMilliseconds),
  }),
  'daily-oxygen-saturation': ({ averagePercentage }) => ({ spo2_avg: amount(averagePercentage) }),
  'daily-respiratory-rate': ({ breathsPerMinute }) => ({
    respiratory_rate: amount(breathsPerMinute),
  }),
  'daily-sleep-temperature-derivations'({ nightlyTemperatureCelsius, baselineTemperatureCelsius }) {
    const [night, usual] = [amount(nightlyTemperatureCelsius), amount(baselineTemperatureCelsius)];
    // The variation is the difference from the person's usual temperature, negative after a cooler
    // night. With either number missing there is nothing to compare, so the metric is left out.
    return night === undefined || usual === undefined ? {} : { skin_temp_variation: night - usual };
  },
  [FITNESS]: ({ vo2Max }) => ({ vo2_max: amount(vo2Max) }),
};

interface Stage {
  startTime: string;
  endTime: string;
  type: string;
}
/**
 * `metadata` steers more than the display: `mainSleep` and `nap` decide in `nightsByDay` which
 * sleep stands for a day, and `processed` decides in `nights` whether the day stays open.
 */
interface Night {
  interval: Interval;
  type?: string;
  stages?: Stage[];
  shortAwakenings?: Stage[];
  summary?: Fields & { stagesSummary?: (Fields & { type: string })[] };
  metadata?: { mainSleep?: boolean; nap?: boolean; processed?: boolean };
}

/**
 * The type is taken over unchecked, so Google's own names for the stages reach the analysis. The
 * times become milliseconds, which can be compared and subtracted.
 */
const spanOf = ({ startTime, endTime, type }: Stage): StageSpan => ({
  type: type as StageSpan['type'],
  start: Date.parse(startTime),
  end: Date.parse(endTime),
});

/**
 * Returns the stages of a night. Google lists short awakenings separately, and each interrupts a
 * stage.
 */
function stagesOf({ stages = [], shortAwakenings = [] }: Night): StageSpan[] {
  const awakenings = timeline(shortAwakenings.map((one) => ({ ...spanOf(one), type: 'AWAKE' })));
  const parted = stages.map(spanOf).flatMap((stage) => {
    // Both comparisons are strict, so an awakening that merely touches the edge of a stage doesn't
    // cut it.
    const inside = awakenings.filter(({ start, end }) => start < stage.end && end > stage.start);
    // Cuts the stage around its awakenings by pairing each start with the end at the same place. A
    // stage from 0 to 100 with awakenings at 30–35 and 60–62 has the starts 0, 35, 62 and the ends
    // 30, 60, 100. This needs the awakenings in order of time.
    const ends = [...inside.map(({ start }) => start), stage.end];
    const starts = [stage.start, ...inside.map(({ end }) => end)];
    return starts.map((start, place) => ({ ...stage, start, end: ends[place]! }));
  });
  // An awakening at the edge of a stage, or reaching beyond it, leaves a part with no length or a
  // negative one. For a stage from 0 to 100 and an awakening from 0 to 10, the part 0–0 is dropped
  // and 10–100 stays.
  return timeline([...parted, ...awakenings].filter(({ start, end }) => end > start));
}

function nightMetrics(night: Night): MetricValues {
  const { summary = {}, interval } = night;
  const asleep = amount(summary.minutesAsleep);
  // This is the divisor of the efficiency: 420 minutes asleep out of 480 give 87.5. If either
  // number is missing or 0, the efficiency stays undefined, which also avoids dividing by zero.
  const inBed = amount(summary.minutesInSleepPeriod);
  // A stage that the summary doesn't mention gives undefined, not 0 minutes.
  const minutesIn = (stage: string) =>
    amount(summary.stagesSummary?.find(({ type }) => type === stage)?.minutes);
  const metrics: MetricValues = {
    sleep_duration_min: asleep,
    sleep_wake_min: amount(summary.minutesAwake),
    sleep_efficiency: asleep && inBed ? (asleep / inBed) * 100 : undefined,
    sleep_start_min: clockAt(interval, 'start').minute,
    sleep_end_min: clockAt(interval, 'end').minute,
  };
  // Older watches know only sleep and waking, and no stages.
  if (night.type === 'CLASSIC' || !night.stages?.length) return metrics;
  const analysis = analyzeSleepStages(stagesOf(night));
  return {
    ...metrics,
    sleep_deep_min: minutesIn('DEEP'),
    sleep_light_min: minutesIn('LIGHT'),
    sleep_rem_min: minutesIn('REM'),
    sleep_restlessness_min: analysis.restlessnessMin,
    sleep_interruptions_min: analysis.interruptionsMin,
    sleep_full_awakenings: analysis.fullAwakenings,
    sleep_time_to_fall_asleep_min: analysis.timeToSoundSleep ?? undefined,
    sleep_sound_sleep_min: analysis.soundSleepMin ?? undefined,
  };
}

const asleepIn = ({ summary }: Night) => amount(summary?.minutesAsleep) ?? 0;
const isMain = ({ metadata }: Night) => !!metadata?.mainSleep;

/** Returns the night that ended on each day: the main one, or else the longest that isn't a nap. */
function nightsByDay(nights: Night[]): Record<DateKey, Night> {
  // A sleep belongs to the day on which the person woke: one from 23:00 on the 1st to 7:00 on the
  // 2nd counts for the 2nd.
  const chosen: Record<DateKey, Night> = {};
  for (const night of nights) {
    const { date } = clockAt(night.interval, 'end');
    const known = chosen[date];
    // A main sleep beats any other, whatever their lengths. Between two of the same rank the
    // longer one wins, and on a tie the earlier one in the list stays. A sleep without a summary
    // counts as 0 minutes.
    const isBetter =
      !known ||
      (isMain(night) && !isMain(known)) ||
      (isMain(night) === isMain(known) && asleepIn(night) > asleepIn(known));
    // A nap is left out even if its day has nothing else, unless it is marked as the main sleep.
    if (isBetter && (isMain(night) || !night.metadata?.nap)) chosen[date] = night;
  }
  return chosen;
}

interface Exercise {
  exerciseType: string;
  displayName?: string;
  interval: Interval;
  activeDuration?: string;
  exerciseMetadata?: { hasGps?: boolean };
  metricsSummary?: Fields;
}

/** Icons are found by English words, but `displayName` is in the person's language. */
const NAMES: Record<string, string> = { BIKING: 'Bike', HIKING: 'Hike', DANCING: 'Dance' };
function nameOf({ exerciseType, displayName }: Exercise): string {
  if (exerciseType === 'OTHER' && displayName) return displayName;
  // 'STRENGTH_TRAINING' becomes 'Strength Training'. `NAMES` takes precedence where this would
  // give a word that differs from the one wanted, such as 'Biking' for 'Bike'.
  const words = exerciseType.toLowerCase().split('_');
  return (
    NAMES[exerciseType] ??
    words.map((word) => word.charAt(0).toUpperCase() + word.slice(1)).join(' ')
  );
}

/**
 * Builds the workout from its own entry alone; `withPeak` may add the highest heart rate later.
 * Missing numbers become null here, not undefined. `hasPlaces` says whether the person has granted
 * access to places, and without it `has_gps` is 0.
 */
function workoutOf(id: string, exercise: Exercise, hasPlaces: boolean): FoundWorkout {
  const { interval, activeDuration, exerciseMetadata, metricsSummary = {} } = exercise;
  // The time from start to end stands in when Google sends no active duration. An active duration
  // of '1800s' gives 1,800,000 milliseconds.
  const whole = Date.parse(interval.endTime) - Date.parse(interval.startTime);
  const distance = times(metricsSummary.distanceMillimeters, 1e-6);
  return {
    // This is too long for a number.
    source_id: id,
    date: clockAt(interval, 'start').date,
    activity_type: exercise.exerciseType.toLowerCase(),
    activity_name: nameOf(exercise),
    start_time: interval.startTime,
    duration_ms: activeDuration ? secondsOf(activeDuration) * 1000 : whole,
    distance_km: distance ?? null,
    calories: amount(metricsSummary.caloriesKcal) ?? null,
    steps: amount(metricsSummary.steps) ?? null,
    avg_hr: amount(metricsSummary.averageHeartRateBeatsPerMinute) ?? null,
    has_gps: hasPlaces && exerciseMetadata?.hasGps ? 1 : 0,
  };
}

/**
 * In days. Workouts get their highest heart rate only if fewer days are read, because each takes
 * another request.
 */
const CLOSE = 14;

interface Refusal {
  error?: { message?: string; status?: string; details?: { reason?: string }[] };
}
/**
 * Translates Google's reasons into kinds of `Trouble`. `finish` also goes through these values to
 * decide which problems stop a new connection, so an entry added here has an effect there.
 */
const REASONS: Record<string, 'scope' | 'not_enabled' | 'no_readings'> = {
  ACCESS_TOKEN_SCOPE_INSUFFICIENT: 'scope',
  SERVICE_DISABLED: 'not_enabled',
  ACCOUNT_NOT_LINKED: 'no_readings',
};

async function troubleOf(response: Response): Promise<Trouble> {
  const { status, headers } = response;
  // An answer that isn't JSON, such as an error page, becomes null, and the trouble is then judged
  // by the status and headers.
  const data = (await response.json().catch(() => null)) as Refusal | null;
  const { error } = data ?? {};
  const detail = `${status} ${error?.status ?? ''} ${error?.message ?? ''}`;
  const reason = error?.details?.map((one) => REASONS[one.reason ?? '']).find(Boolean);
  const rest = restAfter({ status, headers: Object.fromEntries(headers), data }, Date.now());
  // The order of these checks matters. A time to wait outranks the status, and a 401 or an outage
  // outranks Google's reason. Of what is left, a 403 without a known reason becomes
  // 'fitbit_login', and a 404 becomes 'mistake'.
  if (rest) return new Trouble('busy', detail, rest);
  if (status === 401) return new Trouble('expired', detail);
  if (status >= 500) return new Trouble('away', detail);
  return new Trouble(reason ?? (status === 403 ? 'fitbit_login' : 'mistake'), detail);
}

/** Says what went wrong when a token was asked for. */
function tokenTrouble(error: Error, isRenewal: boolean): Trouble {
  // An error without a status, as when no answer came, counts as 0. It ends up as 'away', not as
  // 'refused'.
  const status = (error as { status?: number }).status ?? 0;
  const said = (error as { error?: string }).error;
  // On a renewal this error means that the refresh token no longer works, so the person has to
  // connect again. When a code is exchanged, the same error falls through to 'refused'.
  if (isRenewal && said === 'invalid_grant') return new Trouble('google_ended', error.message);
  // A 429 is a matter of waiting, so it doesn't count as a refusal although it is a 4xx status.
  const isRefused = status >= 400 && status < 500 && status !== 429;
  return new Trouble(isRefused ? 'refused' : 'away', `${status} ${said ?? error.message}`);
}

/**
 * Gives the field under which an answer holds a type's data: 'daily-vo2-max' becomes
 * 'dailyVo2Max'.
 */
const fieldOf = (type: string) => type.replace(/-(\w)/g, (_, letter) => letter.toUpperCase());
/** Splits a span into parts of at most this many days. */
function partsOf({ from, to }: DaySpan, days: number): DaySpan[] {
  // Both ends of a span are included, hence the minus one. 1 to 30 January in parts of 14 days
  // gives 1–14, 15–28 and 29–30. `days` must be at least 1, or the recursion wouldn't end.
  const last = addDays(from, days - 1);
  return last >= to
    ? [{ from, to }]
    : [{ from, to: last }, ...partsOf({ from: addDays(last, 1), to }, days)];
}

/** Google's page has a box for each scope. Where somebody runs is their own business. */
const lackingIn = (scope: string) =>
  [ACTIVITY, HEALTH, SLEEP].every((one) => scope.includes(one)) ? undefined : 'unticked';

type Rest = (ms: number) => Promise<void>;

/** Reads the watches of Fitbit. Google has their readings. */
export function googleHealth(at: Services, rest: Rest): WatchProvider {
  const users = `${at.googleHealth}/users/me`;

  function configurationOf({ id, secret }: ClientApp): oidc.Configuration {
    const server = {
      issuer: 'https://accounts.google.com',
      authorization_endpoint: `${at.googleAccounts}/o/oauth2/v2/auth`,
      token_endpoint: `${at.googleTokens}/token`,
      revocation_endpoint: `${at.googleTokens}/revoke`,
    };
    const config = new oidc.Configuration(server, id, undefined, oidc.ClientSecretPost(secret));
    if (!at.googleTokens.startsWith('https:')) oidc.allowInsecureRequests(config);
    return config;
  }

  // `before` holds the tokens that are being renewed. The scope is also kept from there if the
  // answer doesn't repeat it. Without a stated lifetime, an hour is assumed.
  const tokensOf = (answer: oidc.TokenEndpointResponse, before?: Tokens): Tokens => ({
    access: answer.access_token,
    // Google usually sends no new refresh token, so the old one stays valid.
    refresh: answer.refresh_token ?? before?.refresh ?? '',
    expiresAt: Date.now() + (answer.expires_in ?? 3600) * 1000,
    scope: answer.scope ?? before?.scope ?? '',
  });

  /** Sends a request. After an outage it tries again, because most are over after a moment. */
  async function call(token: string, url: string, body?: object, pauses = [1000, 4000]) {
    const response = await askProvider(url, {
      method: body ? 'POST' : 'GET',
      headers: {
        Authorization: `Bearer ${token}`,
        ...(body && { 'Content-Type': 'application/json' }),
      },
      body: body && JSON.stringify(body),
    });
    if (response.ok) return response;
    const trouble = await troubleOf(response);
    const [pause, ...laterPauses] = pauses;
    // Outages alone are worth another try; other troubles go to the caller at once. With the usual
    // pauses there are up to three requests, after waits of one and four seconds, and the trouble
    // of the last one is thrown. What `askProvider` itself throws isn't retried here.
    if (trouble.kind !== 'away' || pause === undefined) throw trouble;
    await rest(pause);
    return call(token, url, body, laterPauses);
  }
  const get = <Answer>(access: ReadingAccess, path: string, body?: object): Promise<Answer> =>
    access.ask(async (token) => {
      const response = await call(token, `${users}/${path}`, body);
      // This failure arises after `call` has returned, so it isn't repeated, although its kind is
      // 'away'.
      return (await response.json().catch(() => {
        throw new Trouble('away', 'No JSON');
      })) as Answer;
    });

  /** Returns all entries of a type, which come in pages. */
  async function entries<Entry>(
    access: ReadingAccess,
    type: string,
    filter: string,
    pageSize: number,
  ) {
    const found: Entry[] = [];
    let pageToken = '';
    do {
      const query = new URLSearchParams({ filter, pageSize: String(pageSize) });
      if (pageToken) query.set('pageToken', pageToken);
      const path = `dataTypes/${type}/dataPoints:reconcile?${query}`;
      // Pages have to be read one after another, because each answer holds the token for the next.
      const page = await get<{ dataPoints?: Entry[]; nextPageToken?: string }>(access, path);
      found.push(...(page.dataPoints ?? []));
      // If Google returned the token that was just used, the loop would ask for the same page for
      // ever.
      if (page.nextPageToken === pageToken) break;
      pageToken = page.nextPageToken ?? '';
    } while (pageToken);
    return found;
  }
  // The upper limit is the day after `to`, and excluded, so that the whole of the last day counts,
  // whatever the time.
  const within = (field: string, { from, to }: DaySpan) =>
    `${field} >= "${from}" AND ${field} < "${addDays(to, 1)}"`;

  type Days = Record<DateKey, MetricValues>;

  async function sums(
    access: ReadingAccess,
    type: string,
    { metrics }: Sum,
    { from, to }: DaySpan,
  ): Promise<Days> {
    const range = { start: { date: dateOf(from) }, end: { date: dateOf(addDays(to, 1)) } };
    const { rollupDataPoints: points = [] } = await get<{
      rollupDataPoints?: ({ civilStartTime: CivilTime } & Record<string, Fields>)[];
    }>(access, `dataTypes/${type}/dataPoints:dailyRollUp`, { range, windowSizeDays: 1 });
    return Object.fromEntries(
      points.map((point) => [
        dateKey(point.civilStartTime.date),
        metrics(point[fieldOf(type)] ?? {}),
      ]),
    );
  }

  async function activeMinutes(access: ReadingAccess, sum: Sum, span: DaySpan): Promise<Days> {
    const days = await sums(access, 'active-minutes', sum, span);
    // A single value within the part is enough to keep these answers for all its days. The part
    // was cut to the limit of `active-minutes`, so `LEVELS` must not allow fewer days than that.
    const isRecorded = Object.values(days).some((day) => day.active_minutes !== undefined);
    return isRecorded ? days : sums(access, 'activity-level', LEVELS, span);
  }

  async function daily(access: ReadingAccess, type: string, span: DaySpan): Promise<Days> {
    // Filters spell the type with underscores, as in 'daily_vo2_max.date', while answers use the
    // spelling of `fieldOf`.
    const field = `${type.replaceAll('-', '_')}.date`;
    const points = await entries<Record<string, Fields & { date: CivilTime['date'] }>>(
      access,
      type,
      within(field, span),
      1000,
    );
    return Object.fromEntries(
      points.flatMap((point) => {
        const day = point[fieldOf(type)];
        return day ? [[dateKey(day.date), DAILY[type]!(day)]] : [];
      }),
    );
  }

  /** Adds the days whose night isn't over to `open`. */
  async function nights(access: ReadingAccess, span: DaySpan, open: DateKey[]): Promise<Days> {
    // The filter goes by the end of the sleep, as `nightsByDay` does. A night that began on the
    // evening before the span is therefore found.
    const found = await entries<{ sleep: Night }>(
      access,
      'sleep',
      within('sleep.interval.civil_end_time', span),
      25,
    );
    const byDay = Object.entries(nightsByDay(found.map(({ sleep }) => sleep)));
    // A night without metadata counts as open too. Its metrics are returned all the same, and
    // `open` merely names the day.
    for (const [date, { metadata }] of byDay) if (!metadata?.processed) open.push(date);
    return Object.fromEntries(byDay.map(([date, night]) => [date, nightMetrics(night)]));
  }

  /** Adds the highest heart rate, which the summary of a workout lacks. */
  async function withPeak(access: ReadingAccess, workout: FoundWorkout, { interval }: Exercise) {
    // Without an average there is hardly a heart rate to find a peak in, which saves a request.
    if (!workout.avg_hr || !access.scope.includes(HEALTH)) return workout;
    const range = { startTime: interval.startTime, endTime: interval.endTime };
    const path = 'dataTypes/heart-rate/dataPoints:rollUp';
    // The peak is an extra, so a failed request must not cost the workout. It leaves `max_hr`
    // null.
    const { rollupDataPoints: hours = [] } = await get<{
      rollupDataPoints?: { heartRate?: Fields }[];
    }>(access, path, { range, windowSize: '3600s' }).catch(() => ({ rollupDataPoints: [] }));
    const peaks = hours.map(({ heartRate }) => amount(heartRate?.beatsPerMinuteMax) ?? 0);
    // The 0 keeps `Math.max` from returning -Infinity for an empty list, and `||` then turns it
    // into null. Hours with 142 and 171 give 171.
    return { ...workout, max_hr: Math.max(0, ...peaks) || null };
  }

  async function workouts(access: ReadingAccess, span: DaySpan): Promise<FoundWorkout[]> {
    const field = 'exercise.interval.civil_start_time';
    const found = await entries<{ dataPointName: string; exercise: Exercise }>(
      access,
      'exercise',
      within(field, span),
      25,
    );
    // A span from the 1st to the 14th is still close, since the 15th lies after its end; one to
    // the 15th isn't.
    const isClose = addDays(span.from, CLOSE) > span.to;
    return Promise.all(
      found.map(({ dataPointName, exercise }) => {
        // The id is the last part of the name, after the final slash. `route` builds its path from
        // the same id.
        const workout = workoutOf(
          dataPointName.split('/').at(-1)!,
          exercise,
          access.scope.includes(PLACES),
        );
        return isClose ? withPeak(access, workout, exercise) : workout;
      }),
    );
  }

  return {
    source: 'fitbit',
    name: 'Fitbit',
    path: 'google-health',
    ended: 'google_ended',
    // An app that Google hasn't verified may send two and a half requests a second.
    pause: 400,
    pieces: [14, 84],

    async begin(app, state) {
      const verifier = oidc.randomPKCECodeVerifier();
      const url = oidc.buildAuthorizationUrl(configurationOf(app), {
        redirect_uri: app.redirectUri,
        scope: Object.values(GOOGLE_SCOPES).join(' '),
        state,
        // Without these there is no refresh token, at least not the second time.
        access_type: 'offline',
        prompt: 'consent',
        code_challenge: await oidc.calculatePKCECodeChallenge(verifier),
        code_challenge_method: 'S256',
      });
      return { url, verifier };
    },
    async finish(app, returned, verifier) {
      // The address is put together from the app's own redirect address and the returned query,
      // because the exchange must name the same redirect address as `begin` did.
      const url = new URL(app.redirectUri);
      url.search = String(returned);
      const checks = { pkceCodeVerifier: verifier, expectedState: returned.get('state') ?? '' };
      const answer = await oidc
        .authorizationCodeGrant(configurationOf(app), url, checks)
        .catch((error) => Promise.reject(tokenTrouble(error, false)));
      const tokens = tokensOf(answer);
      // There is no `ReadingAccess` yet, so this goes straight to `call` with the new token.
      const me = await call(tokens.access, `${users}/identity`)
        .then((response) => response.json())
        .catch((trouble: Trouble) => {
          // These problems would come back with each sync, so the person has to know them now.
          if (
            Object.values(REASONS).some((one) => one === trouble.kind) ||
            trouble.kind === 'fitbit_login'
          )
            throw trouble;
          // Other problems, such as an outage, leave both names undefined but don't stop the
          // connection.
          return {};
        });
      const names = { fitbitUserId: me.legacyUserId, googleUserId: me.healthUserId };
      return { tokens, names, lacking: lackingIn(tokens.scope) };
    },
    renew: (app, tokens) =>
      oidc.refreshTokenGrant(configurationOf(app), tokens.refresh).then(
        (answer) => tokensOf(answer, tokens),
        (error) => Promise.reject(tokenTrouble(error, true)),
      ),
    revoke: (app, { tokens }) => oidc.tokenRevocation(configurationOf(app), tokens.refresh),

    async read(access, span, wants) {
      const isGranted = (scope: string) => access.scope.includes(scope);
      // A job starts as soon as it is pushed. For 30 days, the steps take one request and the
      // calories three, because their limits differ.
      const jobs: Promise<Days>[] = [];
      for (const [type, sum] of Object.entries(SUMS))
        if (isGranted(sum.scope))
          for (const part of partsOf(span, sum.days))
            jobs.push(
              type === 'active-minutes'
                ? activeMinutes(access, sum, part)
                : sums(access, type, sum, part),
            );
      for (const type of Object.keys(DAILY))
        if (isGranted(type === FITNESS ? ACTIVITY : HEALTH)) jobs.push(daily(access, type, span));
      // The job for the nights fills this list while it runs, so it is complete only after
      // `allSettled`.
      const openNights: DateKey[] = [];
      if (isGranted(SLEEP)) jobs.push(nights(access, span, openNights));
      const trained = wants.workouts && isGranted(ACTIVITY) ? workouts(access, span) : [];

      // The workouts stand first so that they can be split off; the remaining answers match `jobs`
      // one to one.
      const [exercises, ...answers] = await Promise.allSettled([trained, ...jobs]);
      const failures = answers.flatMap((answer) =>
        answer.status === 'rejected' ? [answer.reason as Trouble] : [],
      );
      // One type that fails doesn't spoil the others and is reported in `troubles`. Only if all
      // jobs for daily values have failed does the reading fail as a whole. The workouts don't
      // count in this, and without any jobs nothing is thrown.
      if (failures.length && failures.length === jobs.length) throw failures[0];
      const days: Days = {};
      for (const answer of answers)
        if (answer.status === 'fulfilled')
          for (const [date, values] of Object.entries(answer.value))
            days[date] = { ...days[date], ...values };
      return {
        days,
        openNights,
        lacking: lackingIn(access.scope),
        workouts: exercises.status === 'fulfilled' ? exercises.value : [],
        troubles: exercises.status === 'rejected' ? [exercises.reason, ...failures] : failures,
      };
    },
    workouts,
    route: ({ ask }, workout) =>
      ask(async (token) => {
        const path = `dataTypes/exercise/dataPoints/${encodeURIComponent(workout)}`;
        const { body } = await call(token, `${users}/${path}:exportExerciseTcx?alt=media`);
        // The track is read inside `ask`, while the answer is still streaming. An answer without a
        // body gives an empty route.
        return body ? readTrack(body as unknown as AsyncIterable<Uint8Array>) : [];
      }),
  };
}
