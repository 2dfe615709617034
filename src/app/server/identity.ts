import { SECOND } from '@/domain/lengths-of-time';
import { pause } from '@/platform/pause';
import { getServerUrl } from '../runtime';
import { serverKey } from '../session';
import { request } from './request';

interface Identity {
  /**
   * The name that a server has given itself. It stays when the server moves, and a new server has
   * another.
   */
  instance: string | null;
  version: number;
}

const known = new Map<string, Identity>();

async function ask(url: string, key: string): Promise<void> {
  const status = await request<{ instance_id?: unknown; sync_version?: unknown }>(
    'GET',
    '/api/auth/status',
    { server: url.trim().replace(/\/+$/, ''), session: false, timeout: 4000 },
  );
  const { instance_id: id, sync_version: version } = status;
  const identity = {
    instance: typeof id === 'string' && id ? id : null,
    version: Number.isInteger(version) ? Number(version) : 1,
  };
  known.set(key, identity);
  const { setMeta } = await import('@/db/meta');
  if (identity.instance) await setMeta(`instance@${key}`, identity.instance);
  await setMeta(`syncver@${key}`, String(identity.version));
}

/** Returns what this phone has heard from a server before, without asking it. */
async function remembered(key: string): Promise<Identity> {
  const { getMeta } = await import('@/db/meta');
  const version = Number(await getMeta(`syncver@${key}`));
  return { instance: await getMeta(`instance@${key}`), version: version > 0 ? version : 1 };
}

async function identityOf(url: string | null, tries = 1): Promise<Identity> {
  const key = serverKey(url);
  for (let left = tries; url && key && left && !known.has(key); left--) {
    if (left < tries) await pause(SECOND);
    await ask(url, key).catch(() => {});
  }
  return known.get(key) ?? remembered(key);
}

/** Call this when another server may be at a known address. */
export const forgetIdentities = () => known.clear();

export const serverInstanceId = async (url = getServerUrl(), { tries = 1 } = {}) =>
  (await identityOf(url, tries)).instance;

/** Returns the server's name only if it is known already, for callers that can't wait for the server. */
export const knownInstanceId = async (url = getServerUrl()) => (await identityOf(url, 0)).instance;

/** Whether the server merges the notes of a day itself, as all do since sync version 2. */
export const serverKeepsNotes = async (url = getServerUrl()) =>
  (await identityOf(url)).version >= 2;
