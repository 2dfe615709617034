import { createHmac } from 'node:crypto';
import { addDays } from '@/domain/dates';
import { MINUTE } from '@/domain/lengths-of-time';
import type { DateKey } from '@/domain/records';
import type { Services } from '@/domain/services';
import { dateIn, momentIn } from '@/domain/zoned-time';
import {
  askProvider,
  Trouble,
  type ReadingAccess,
  type ClientApp,
  type WatchProvider,
  type DaySpan,
  type Tokens,
  type MetricValues,
} from './watch-provider';

interface Measure {
  type: number;
  value: number;
  /** The value is to be multiplied by ten to the power of this. */
  unit: number;
  /** The part of the body. */
  position?: number;
}
interface Group {
  /** Who stood on the scale, and how sure that is. */
  attrib: number;
  /** In seconds. */
  date: number;
  modelid?: number;
  model_id?: number;
  measures: Measure[];
}
interface Page {
  timezone?: string;
  more?: number | boolean;
  offset?: number;
  measuregrps?: Group[];
}
interface TokenAnswer {
  userid: string | number;
  access_token: string;
  refresh_token: string;
  expires_in: number;
  scope?: string;
}

/** The values of `attrib` for measurements that surely belong to the person, or were typed in. */
const OWN = [0, 2, 5, 7, 8, 15, 17];

/** The metrics of the whole body, by the type of the measure. */
const METRICS: Record<number, string[]> = {
  1: ['weight_kg'],
  5: ['lean_mass_kg'],
  6: ['body_fat_pct'],
  8: ['fat_mass_kg'],
  11: ['ecg_heart_rate'],
  76: ['muscle_mass_kg'],
  88: ['bone_mass_kg'],
  91: ['pulse_wave_velocity'],
  155: ['vascular_age'],
  167: ['nerve_health_score'],
  168: ['extracellular_water_kg'],
  169: ['intracellular_water_kg'],
  // This is an index and no mass, although its name doesn't say so.
  170: ['visceral_fat', 'visceral_fat_index'],
  196: ['eda_feet'],
  226: ['basal_metabolic_rate'],
  227: ['metabolic_age'],
};
const WATER = 77;
const RHYTHM = 130;
const SEGMENTS: Record<number, string> = { 173: 'lean_mass', 175: 'muscle_mass' };
const WHOLE_BODY = 7;
const PARTS: Record<number, string> = {
  2: 'right_arm',
  3: 'left_arm',
  10: 'left_leg',
  11: 'right_leg',
  12: 'torso',
};
const ASKED = [...Object.keys(METRICS), ...Object.keys(SEGMENTS), WATER, RHYTHM].join();

/**
 * The results of an ECG: 1 is atrial fibrillation, and 0 surely none. All other codes say neither.
 */
const AFIB: Record<number, number> = { 0: 0, 9: 0, 10: 0, 1: 1, 11: 1, 12: 1 };
/** Returns whether a device measures blood pressure. Its pulse is not that of an ECG. */
const isForBloodPressure = ({ modelid, model_id }: Group) => {
  const model = modelid ?? model_id ?? 0;
  return model >= 41 && model <= 48;
};

/** Returns the value of a measure. A multiplication would leave rounding errors. */
const valueOf = ({ value, unit }: Measure) => Number(`${value}e${unit}`);

function metricsOf(measure: Measure, group: Group): MetricValues {
  const { type, position = WHOLE_BODY } = measure;
  const value = valueOf(measure);
  if (type in SEGMENTS)
    return position in PARTS ? { [`${SEGMENTS[type]}_${PARTS[position]}_kg`]: value } : {};
  if (position !== WHOLE_BODY) return {};
  if (type === RHYTHM) return { ecg_afib: AFIB[value] };
  if (type === 11 && isForBloodPressure(group)) return {};
  return Object.fromEntries((METRICS[type] ?? []).map((metric) => [metric, value]));
}

/**
 * Returns the share of water in the body. Withings gives its mass, which is compared with the
 * weight of the same moment, or else of the same day.
 */
function waterOf(groups: Group[]): MetricValues {
  const all = groups.flatMap(({ date, measures }) => measures.map((one) => ({ ...one, date })));
  const water = all.findLast(({ type }) => type === WATER);
  const weights = all.filter(({ type }) => type === 1);
  const weight = weights.findLast(({ date }) => date === water?.date) ?? weights.at(-1);
  if (!water || !weight) return {};
  return { body_water_pct: Math.round((valueOf(water) / valueOf(weight)) * 1000) / 10 };
}

/**
 * Returns what was measured on a day. If a metric was measured several times, the latest value
 * counts. One weighing may come in several groups.
 */
function dayOf(groups: Group[]): MetricValues {
  const inOrder = groups.toSorted((one, other) => one.date - other.date);
  const day: MetricValues = {};
  for (const group of inOrder)
    for (const measure of group.measures)
      for (const [metric, value] of Object.entries(metricsOf(measure, group)))
        if (value !== undefined) day[metric] = value;
  return { ...day, ...waterOf(inOrder) };
}

const NOT_ALLOWED = [214, 277, 2553, 2555];
const MISTAKES = [223, 225, 238, 254, 290, 297, 321, 400, 503, 523, 532];

/**
 * The status of an answer if a code or a token isn't valid any more, but also if a parameter is
 * wrong.
 */
const DEAD = [401, 503];
const EXPIRED = [100, 101, 102, 200, 401];

/** Nearly every answer has the HTTP status 200. The real status is in its body. */
function troubleOf(status: number, detail: string, grant?: string): Trouble {
  if (status === 601) return new Trouble('busy', detail, MINUTE);
  if (NOT_ALLOWED.includes(status)) return new Trouble('not_allowed', detail);
  if (grant && DEAD.includes(status))
    return new Trouble(grant === 'refresh_token' ? 'ended' : 'refused', detail);
  if (EXPIRED.includes(status)) return new Trouble('expired', detail);
  return new Trouble(MISTAKES.includes(status) ? 'mistake' : 'away', detail);
}

async function post<Body>(
  url: string,
  form: Record<string, string>,
  headers: Record<string, string> = {},
): Promise<Body> {
  const response = await askProvider(url, {
    method: 'POST',
    body: new URLSearchParams(form),
    headers,
  });
  const answer = (await response.json().catch(() => null)) as {
    status: number;
    body: Body;
    error?: string;
  } | null;
  // If a web page comes in place of JSON, the service is out of order.
  if (!answer) throw new Trouble('away', `${response.status} without JSON`);
  if (answer.status === 0) return answer.body;
  throw troubleOf(answer.status, `${answer.status} ${answer.error ?? ''}`, form.grant_type);
}

const seconds = (moment: string) => String(Math.floor(Date.parse(moment) / 1000));

/** Reads the scales of Withings. */
export function withings(at: Services): WatchProvider {
  const tokensUrl = `${at.withings}/v2/oauth2`;

  async function requestTokens(app: ClientApp, form: Record<string, string>) {
    const answer = await post<TokenAnswer>(tokensUrl, {
      action: 'requesttoken',
      client_id: app.id,
      client_secret: app.secret,
      ...form,
    });
    const tokens: Tokens = {
      access: answer.access_token,
      refresh: answer.refresh_token,
      expiresAt: Date.now() + answer.expires_in * 1000,
      scope: answer.scope ?? '',
    };
    return { tokens, names: { withingsUserId: String(answer.userid) } };
  }

  /**
   * Returns all groups of a span. The days on either side are asked for, too, because it may be
   * another date where the person is.
   */
  async function groupsOf({ ask }: ReadingAccess, { from, to }: DaySpan) {
    const groups: Group[] = [];
    let page: Page = {};
    do {
      const form = {
        action: 'getmeas',
        meastypes: ASKED,
        category: '1',
        startdate: seconds(momentIn('UTC', addDays(from, -1), '00:00')!),
        enddate: seconds(momentIn('UTC', addDays(to, 2), '00:00')!),
        ...(page.offset && { offset: String(page.offset) }),
      };
      const { offset } = page;
      page = await ask((token) =>
        post<Page>(`${at.withings}/measure`, form, { Authorization: `Bearer ${token}` }),
      );
      groups.push(...(page.measuregrps ?? []));
      if (page.more && !(Number(page.offset) > (offset ?? 0)))
        throw new Trouble('away', 'The pages have no end');
    } while (page.more);
    return { groups, timezone: page.timezone ?? 'UTC' };
  }

  return {
    source: 'withings',
    name: 'Withings',
    path: 'withings',
    ended: 'ended',
    pause: 0,
    // Even a whole year comes in a few pages.
    pieces: [366, 366],

    async begin(app, state) {
      const url = new URL(`${at.withingsAccounts}/oauth2_user/authorize2`);
      url.search = String(
        new URLSearchParams({
          response_type: 'code',
          client_id: app.id,
          redirect_uri: app.redirectUri,
          scope: 'user.metrics',
          state,
        }),
      );
      return { url };
    },
    finish: (app, returned) =>
      requestTokens(app, {
        grant_type: 'authorization_code',
        code: returned.get('code') ?? '',
        redirect_uri: app.redirectUri,
      }),
    async renew(app, { refresh }) {
      const form = { grant_type: 'refresh_token', refresh_token: refresh };
      return (await requestTokens(app, form)).tokens;
    },
    async revoke(app, { names }) {
      const sign = (...parts: string[]) =>
        createHmac('sha256', app.secret).update(parts.join()).digest('hex');
      const timestamp = String(Math.floor(Date.now() / 1000));
      const { nonce } = await post<{ nonce: string }>(`${at.withings}/v2/signature`, {
        action: 'getnonce',
        client_id: app.id,
        timestamp,
        signature: sign('getnonce', app.id, timestamp),
      });
      await post(tokensUrl, {
        action: 'revoke',
        client_id: app.id,
        userid: names.withingsUserId ?? '',
        nonce,
        signature: sign('revoke', app.id, nonce),
      });
    },

    async read(access, span) {
      const { groups, timezone } = await groupsOf(access, span);
      const byDay: Record<DateKey, Group[]> = {};
      for (const group of groups) {
        const date = dateIn(timezone, group.date * 1000);
        const isAsked = date >= span.from && date <= span.to;
        if (isAsked && OWN.includes(group.attrib)) (byDay[date] ??= []).push(group);
      }
      const days = Object.entries(byDay).map(([date, day]) => [date, dayOf(day)]);
      return { days: Object.fromEntries(days), workouts: [], isAll: true, troubles: [] };
    },
  };
}
