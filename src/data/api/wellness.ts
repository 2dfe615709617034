import { request } from '@/app/server/request';
import { HOUR } from '@/domain/lengths-of-time';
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

/** Returns the energy that the day before burned, because that day is over. */
export const getCaloriesOut = (date: DateKey) =>
  ZvApi.get<CaloriesOut>(`/api/wellness/calories-out?date=${date}`);

/** Returns the latest workouts first. */
export const getWorkouts = (from: DateKey, to: DateKey) =>
  ZvApi.get<WorkoutDraft[]>(`/api/wellness/fitbit/workouts?from=${from}&to=${to}`);

/**
 * The name of a watch provider in the server's paths. Fitbit has two names: one for the way through
 * Google, and one for its own older interface.
 */
export type WatchProviderPath = 'google-health' | 'fitbit' | 'garmin' | 'withings';

export interface ProviderStatus {
  connected?: boolean;
  /** Whether the server has the credentials that it needs to ask for access. */
  configured?: boolean;
  fitbitUserId?: string | number | null;
  googleUserId?: string | null;
  garminUserId?: string | number | null;
  withingsUserId?: string | number | null;
  lastSyncedAt?: string | null;
  /** The address to which the provider sends people back, as it is registered there. */
  redirectUri?: string | null;
  /** Whether this server can use the provider at all. */
  available?: boolean;
  /** Why nothing was read the last time, or why the link has ended. */
  trouble?: LinkTrouble | null;
  /** How many days the server has read of those that it reads in the background. */
  progress?: { done: number; total: number } | null;
}
export const getWatchStatus = (path: WatchProviderPath) =>
  ZvApi.get<ProviderStatus>(`/api/wellness/${path}/status`);

/** Returns the address of the page on which the provider asks the person for access. */
export const beginAccess = (path: WatchProviderPath, isPhone: boolean) =>
  ZvApi.get<{ url: string }>(`/api/wellness/${path}/authorize${isPhone ? '?native=1' : ''}`);
/** The path to which a provider sends people back. */
export const callbackOf = (path: WatchProviderPath) => `/api/wellness/${path}/callback`;
export const endAccess = (path: WatchProviderPath) => ZvApi.del(`/api/wellness/${path}/disconnect`);

/** With these credentials the server identifies itself to a provider. */
export interface Credentials {
  id: string;
  /** The server never returns it. An empty one keeps the stored one. */
  secret: string;
  redirectUri: string;
}
type Wire = Record<string, string | null | undefined>;

const FIELDS = { id: 'client_id', secret: 'client_secret' };
const GARMIN_FIELDS = { id: 'consumer_key', secret: 'consumer_secret' };
const fieldsOf = (path: WatchProviderPath) => (path === 'garmin' ? GARMIN_FIELDS : FIELDS);

export async function getCredentials(path: WatchProviderPath): Promise<Credentials> {
  const known = await ZvApi.get<Wire>(`/api/wellness/${path}/config`);
  return { id: known[fieldsOf(path).id] ?? '', secret: '', redirectUri: known.redirect_uri ?? '' };
}
export function saveCredentials(path: WatchProviderPath, { id, secret, redirectUri }: Credentials) {
  const fields = fieldsOf(path);
  return ZvApi.put(`/api/wellness/${path}/config`, {
    [fields.id]: id,
    ...(secret && { [fields.secret]: secret }),
    redirect_uri: redirectUri,
  });
}
/**
 * Returns the credentials that an administrator has registered for everybody. Only administrators
 * see them.
 */
export async function getSharedCredentials(path: WatchProviderPath): Promise<Credentials> {
  const shared = await ZvApi.get<Wire>('/api/app-config');
  const of = (field: string) => shared[`${path.replace('-', '_')}_${field}`] ?? '';
  return { id: of('client_id'), secret: of('client_secret'), redirectUri: of('redirect_uri') };
}

/** One day, or a range of days. */
export type DaySpan = { date: DateKey } | { from: DateKey; to: DateKey };
/** The result of reading from a provider. Each provider fills in only some of these fields. */
export interface SyncAnswer {
  /** How many days were read. */
  synced?: number;
  dates?: number;
  /** Whether the provider refuses more requests for now. */
  rateLimited?: boolean;
  /** How many days the server still reads in the background. */
  left?: number;
  /** How many values were read. */
  count?: number;
  results?: Record<DateKey, { ok?: boolean; count?: number; error?: string } | undefined>;
}

/** A provider may need many minutes for a year of days, so the request waits that long. */
const PATIENCE = HOUR;
const work = <Answer>(path: string, body?: object) =>
  request<Answer>('POST', `/api/wellness/${path}`, { body, timeout: PATIENCE });

export const syncReadings = (path: WatchProviderPath, span: DaySpan) =>
  work<SyncAnswer>(`${path}/sync`, span);
export const syncWorkouts = (span: DaySpan) => work('fitbit/workouts/sync', span);
/**
 * Loads a workout's route from the provider. The server stores it, and from then on it is part of
 * the workout.
 */
export const getRoute = async ({ source_id }: Pick<RecordedWorkout, 'source_id'>) => {
  const path = `fitbit/workouts/${encodeURIComponent(source_id)}/gps`;
  return (await work<{ gps_data?: RoutePoint[] }>(path)).gps_data ?? [];
};
