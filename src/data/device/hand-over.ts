import { getAuthToken, getLastServerUrl, setAuthToken } from '@/app/runtime';
import { explain } from '@/app/server/explain';
import { request } from '@/app/server/request';
import { forgetSettingsOfPhone, getSetting, setSetting, settingTable } from '@/app/settings';
import { claimForServer, ensureLocalAccount } from '@/data/account';
import { useServer, type NewSession } from '@/data/account/connect';
import { asOwnerOf, closeSession, PATHS } from '@/data/api/account';
import { cacheAllImages } from '@/data/sources/image-cache';
import { picturesLeftOut, pushAll, type Refusals, type Tell } from '@/data/sync';
import { dbCountByKind, type Counts, type Kind } from '@/db';
import { translate } from '@/i18n';

/* What a phone alone holds, on its way to the server that the phone has from now on. */

export interface LocalDataCounts extends Counts {
  total: number;
}

const sum = (numbers: number[]) => numbers.reduce((one, other) => one + other, 0);

/** The phone fills them in without a word from anybody. */
const BY_ITSELF = ['timezone', 'showUnitMetadata', 'fastingScheduleLastFired'];

/** Settings that somebody chose: what is as it was on the first day is nothing to lose. */
const chosenSettings = () =>
  Object.entries(settingTable).filter(([key, { fallback, kept }]) => {
    const value = getSetting(key);
    const isChosen = value !== null && JSON.stringify(value) !== JSON.stringify(fallback);
    return isChosen && kept === 'synced' && !BY_ITSELF.includes(key);
  }).length;

/** What this phone holds. Fails rather than to call a copy empty that could not be read. */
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
 * Makes the phone's copy that of the account, and the phone one that has a server; screens show it after
 * a reload. With `clear` the copy is emptied, for the server to fill it. When it fails the phone stays
 * as it was.
 */
export async function moveToServer(
  { url, session }: Destination,
  { clear = false } = {},
): Promise<void> {
  const { token, user } = session;
  const before = getAuthToken();
  // A phone that has lost its token could not go on, so that is safe before anything changes.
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

/** The phone stays as it was: nobody needs the session there any more. */
export function giveUpMove({ url, session: { token } }: Destination): void {
  if (token !== getAuthToken()) void closeSession(asOwnerOf(token, url)).catch(() => {});
}

export interface UploadReport {
  /** How many of each kind the server has taken. */
  success: Counts;
  /** What it has not: that stays here and goes up with a later sync. */
  errors: { stage: Kind | 'pictures'; name: string; message: string }[];
  total: number;
  totalSuccess: number;
}

/** By which name the server refuses a kind. */
const refusalOf = (refusals: Refusals, kind: Kind) =>
  refusals.get(kind === 'recipes' ? 'meals' : kind);

/** Pictures that the phone has not fetched yet show from the server of before, which may be gone tomorrow. */
async function fetchPictures(tell?: Tell): Promise<void> {
  const server = getLastServerUrl();
  if (!server) return;
  await request('GET', PATHS.health, { server, session: false, timeout: 3000 })
    .then(() =>
      cacheAllImages((done, count) => count && tell?.('pictures', done, count), undefined, server),
    )
    .catch((error: Error) => console.warn('[hand-over] no more pictures:', error.message));
}

/** Of each reason how many pictures stay away. */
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

/** Moves to the server and sends all that the phone holds. Fails only when nothing has changed. */
export async function uploadLocalToServer(to: Destination, tell?: Tell): Promise<UploadReport> {
  const chosen = chosenSettings();
  await fetchPictures(tell);
  await moveToServer(to);
  const { user } = to.session;
  if (user) await ensureLocalAccount(user);
  async function countWaiting(): Promise<Counts> {
    const counts = await dbCountByKind({ waiting: true });
    // Those that nobody chose go along, and nobody would know them.
    return { ...counts, settings: Math.min(counts.settings, chosen) };
  }
  const before = await countWaiting();
  const refusals: Refusals = new Map();
  const failure = await pushAll(tell, refusals).then(() => undefined, explain);
  const left = await countWaiting();

  const kinds = Object.keys(before) as Kind[];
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
