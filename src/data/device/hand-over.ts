import { getAuthToken, getLastServerUrl, setAuthToken } from '@/app/runtime';
import { explain } from '@/app/server/explain';
import { request } from '@/app/server/request';
import { forgetSettingsOfPhone, getSetting, setSetting, settingTable } from '@/app/settings';
import { claimForServer, ensureLocalAccount, showAccount } from '@/data/account';
import { useServer, type NewSession } from '@/data/account/connect';
import { localProfile } from '@/data/account/local-profile';
import { ZvApi } from '@/data/api';
import { asOwnerOf, closeSession, PATHS } from '@/data/api/account';
import { cacheAllImages } from '@/data/sources/image-cache';
import { picturesLeftOut, pushAll, type RefusedTables, type OnPushProgress } from '@/data/sync';
import { dbCountByKind, type DataCounts, type DataKind } from '@/db';
import type { CurrentUser } from '@/domain/records';
import { translate } from '@/i18n';

/* Moves the data of a phone alone to the server that it has from now on. */

export interface LocalDataCounts extends DataCounts {
  total: number;
}

const sum = (numbers: number[]) => numbers.reduce((one, other) => one + other, 0);

/** Settings that the phone fills in by itself. */
const BY_ITSELF = ['timezone', 'guessed', 'showUnitMetadata', 'fastingScheduleLastFired'];

/** Counts the settings that somebody has chosen. A default is no loss. */
const chosenSettings = () =>
  Object.entries(settingTable).filter(([key, { fallback, kept }]) => {
    const value = getSetting(key);
    const isChosen = value !== null && JSON.stringify(value) !== JSON.stringify(fallback);
    return isChosen && kept === 'synced' && !BY_ITSELF.includes(key);
  }).length;

/**
 * Counts the data on this phone. Rejects if it can't be read, so that no phone is taken for an
 * empty one.
 */
export async function countLocalData(): Promise<LocalDataCounts> {
  const counts = { ...(await dbCountByKind()), settings: chosenSettings() };
  return { ...counts, total: sum(Object.values(counts)) };
}

/** A server, and the session that somebody has just opened there. */
export interface Destination {
  url: string;
  session: NewSession;
}

/**
 * Gives the phone's data to an account and connects the phone to its server. Screens show it after
 * a reload. With `clear`, the phone's data is deleted and the server's loaded. If it fails, the
 * phone stays as it was.
 */
export async function moveToServer(
  { url, session }: Destination,
  { clear = false } = {},
): Promise<void> {
  const { token, user } = session;
  const before = getAuthToken();
  // The phone couldn't go on without this token, so it is stored before anything changes.
  await setAuthToken(token);
  try {
    if (user) await claimForServer(url, user.id, { clear, created: user.created_at });
  } catch (error) {
    await setAuthToken(before).catch(() => {});
    throw error;
  }
  await useServer(url, session);
  if (user) forgetSettingsOfPhone();
  setSetting('setupComplete', true);
}

/** Ends the session on the new server if the move isn't made after all. */
export function giveUpMove({ url, session: { token } }: Destination): void {
  if (token !== getAuthToken()) void closeSession(asOwnerOf(token, url)).catch(() => {});
}

export interface UploadReport {
  /** How many records of each kind the server has accepted. */
  success: DataCounts;
  /** What the server hasn't accepted. It stays here, and a later sync sends it. */
  errors: { stage: DataKind | 'pictures'; name: string; message: string }[];
  total: number;
  totalSuccess: number;
}

/** Returns why the server has refused a kind. It has recipes among the meals. */
function refusalOf(refusals: RefusedTables, kind: DataKind): string | undefined {
  const table = kind === 'recipes' ? 'meals' : kind;
  const ofRow = [...refusals].find(([name]) => name.startsWith(`${table} `));
  return refusals.get(table) ?? ofRow?.[1];
}

/**
 * Loads the pictures that the phone has no copy of. They are on its earlier server, which may soon
 * be gone.
 */
async function fetchPictures(onProgress?: OnPushProgress): Promise<void> {
  const server = getLastServerUrl();
  if (!server) return;
  await request('GET', PATHS.health, { server, session: false, timeout: 3000 })
    .then(() =>
      cacheAllImages(
        (done, count) => count && onProgress?.('pictures', done, count),
        undefined,
        server,
      ),
    )
    .catch((error: Error) => console.warn('[hand-over] no more pictures:', error.message));
}

/** Counts the pictures that weren't sent, by reason. */
async function pictureErrors(): Promise<UploadReport['errors']> {
  const reasons = new Map<string, number>();
  for (const reason of (await picturesLeftOut()).values())
    reasons.set(reason, (reasons.get(reason) ?? 0) + 1);
  return [...reasons].map(([reason, count]) => ({
    stage: 'pictures',
    name: translate('settings_merge.pictures', { count }),
    message: reason || translate('settings_merge.no_copy'),
  }));
}

/** Adds to an account what its person has told the phone about themselves. What is there stays. */
async function bringProfile(user: CurrentUser, told: Partial<CurrentUser>): Promise<void> {
  const news = Object.entries(told).filter(([field]) => !user[field as keyof CurrentUser]);
  if (news.length)
    await ZvApi.updateProfile(Object.fromEntries(news)).then(
      (answer) => showAccount(answer.user),
      (error: Error) => console.warn('[hand-over] the profile stays here:', error.message),
    );
}

/** Moves to the server and sends all data of the phone. Rejects only if nothing has changed. */
export async function uploadLocalToServer(
  to: Destination,
  onProgress?: OnPushProgress,
): Promise<UploadReport> {
  const chosen = chosenSettings();
  const profile = localProfile();
  await fetchPictures(onProgress);
  await moveToServer(to);
  const { user } = to.session;
  if (user) await ensureLocalAccount(user);
  if (user) await bringProfile(user, profile);
  async function countWaiting(): Promise<DataCounts> {
    const counts = await dbCountByKind({ waiting: true });
    // Settings that nobody has chosen are sent, too, but the person couldn't say what they are.
    return { ...counts, settings: Math.min(counts.settings, chosen) };
  }
  const before = await countWaiting();
  const refusals: RefusedTables = new Map();
  const failure = await pushAll(onProgress, refusals).then(() => undefined, explain);
  const left = await countWaiting();

  const kinds = Object.keys(before) as DataKind[];
  const success = { ...before };
  for (const kind of kinds) success[kind] = Math.max(0, before[kind] - left[kind]);
  const errors: UploadReport['errors'] = kinds.flatMap((stage) => {
    const count = left[stage];
    const message =
      refusalOf(refusals, stage) ?? failure ?? translate('device_backup.goes_up_later');
    return count ? [{ stage, name: translate('device_backup.rows', { count }), message }] : [];
  });
  errors.push(...(await pictureErrors()));
  const totalSuccess = sum(Object.values(success));
  return { success, errors, total: totalSuccess + sum(Object.values(left)), totalSuccess };
}
