import { request } from '@/app/server/request';
import type { DateKey } from '@/domain/records';
import type { LinkTrouble } from '@/domain/wellness/link-trouble';
import type { RecordedWorkout, RoutePoint } from '@/domain/wire';
import type { WorkoutDraft } from '@/domain/wire/workouts';
import { ZvApi } from './index';

interface CaloriesOut {
  calories_out: number | null;
  source: string | null;
  date: DateKey;
}

/** What the day before took, which is over. */
export const getCaloriesOut = (date: DateKey) =>
  ZvApi.get<CaloriesOut>(`/api/wellness/calories-out?date=${date}`);

/** The latest first. */
export const getWorkouts = (from: DateKey, to: DateKey) =>
  ZvApi.get<WorkoutDraft[]>(`/api/wellness/fitbit/workouts?from=${from}&to=${to}`);

/** A provider in the server's paths. Fitbit has two: through Google, and the older one of its own. */
export type ProviderPath = 'google-health' | 'fitbit' | 'garmin' | 'withings';

export interface ProviderStatus {
  connected?: boolean;
  /** The server has what it needs to ask for access. */
  configured?: boolean;
  fitbitUserId?: string | number | null;
  googleUserId?: string | null;
  garminUserId?: string | number | null;
  withingsUserId?: string | number | null;
  lastSyncedAt?: string | null;
  /** Where the provider leads people back to, as it is registered there. */
  redirectUri?: string | null;
  /** This server can't ask this provider at all. */
  available?: boolean;
  /** Why nothing came the last time, or why there is no link any more. */
  trouble?: LinkTrouble | null;
  /** How many there are of the days that the server fetches; it goes on by itself. */
  progress?: { done: number; total: number } | null;
}
export const getStatus = (path: ProviderPath) =>
  ZvApi.get<ProviderStatus>(`/api/wellness/${path}/status`);

/** Answers the page where the provider asks the person. */
export const beginAccess = (path: ProviderPath, isPhone: boolean) =>
  ZvApi.get<{ url: string }>(`/api/wellness/${path}/authorize${isPhone ? '?native=1' : ''}`);
/** Where a provider leads the person back to. */
export const callbackOf = (path: ProviderPath) => `/api/wellness/${path}/callback`;
export const endAccess = (path: ProviderPath) => ZvApi.del(`/api/wellness/${path}/disconnect`);

/** By what a provider knows this server. */
export interface Credentials {
  id: string;
  /** Never answered. An empty one leaves the one that the server has. */
  secret: string;
  redirectUri: string;
}
type Wire = Record<string, string | null | undefined>;

const FIELDS = { id: 'client_id', secret: 'client_secret' };
const GARMIN_FIELDS = { id: 'consumer_key', secret: 'consumer_secret' };
const fieldsOf = (path: ProviderPath) => (path === 'garmin' ? GARMIN_FIELDS : FIELDS);

export async function getCredentials(path: ProviderPath): Promise<Credentials> {
  const known = await ZvApi.get<Wire>(`/api/wellness/${path}/config`);
  return { id: known[fieldsOf(path).id] ?? '', secret: '', redirectUri: known.redirect_uri ?? '' };
}
export function saveCredentials(path: ProviderPath, { id, secret, redirectUri }: Credentials) {
  const fields = fieldsOf(path);
  return ZvApi.put(`/api/wellness/${path}/config`, {
    [fields.id]: id,
    ...(secret && { [fields.secret]: secret }),
    redirect_uri: redirectUri,
  });
}
/** What an administrator has registered for everybody; only administrators are told. */
export async function getSharedCredentials(path: ProviderPath): Promise<Credentials> {
  const shared = await ZvApi.get<Wire>('/api/app-config');
  const of = (field: string) => shared[`${path.replace('-', '_')}_${field}`] ?? '';
  return { id: of('client_id'), secret: of('client_secret'), redirectUri: of('redirect_uri') };
}

/** One day, or all from one to another. */
export type Span = { date: DateKey } | { from: DateKey; to: DateKey };
/** Each provider answers some of it. */
export interface SyncAnswer {
  /** Days that were read. */
  synced?: number;
  dates?: number;
  /** The provider would not be asked for more of them now. */
  rateLimited?: boolean;
  /** Days that the server still fetches by itself. */
  left?: number;
  /** Values that were read. */
  count?: number;
  results?: Record<DateKey, { ok?: boolean; count?: number; error?: string } | undefined>;
}

/** A year of days takes a provider many minutes; only a server that is gone is given up. */
const PATIENCE = 60 * 60_000;
const work = <Answer>(path: string, body?: object) =>
  request<Answer>('POST', `/api/wellness/${path}`, { body, timeout: PATIENCE });

export const syncReadings = (path: ProviderPath, span: Span) =>
  work<SyncAnswer>(`${path}/sync`, span);
export const syncWorkouts = (span: Span) => work('fitbit/workouts/sync', span);
/** The server keeps it, and answers it with the workout from then on. */
export const getRoute = async ({ source_id }: Pick<RecordedWorkout, 'source_id'>) => {
  const path = `fitbit/workouts/${encodeURIComponent(source_id)}/gps`;
  return (await work<{ gps_data?: RoutePoint[] }>(path)).gps_data ?? [];
};
