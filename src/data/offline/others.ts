/*
 * Answers API calls that need their own handling without a connection. Reads that match `KEPT`
 * pass through `read` with a copy stored by path, and a profile change becomes an outbox entry
 * through `write`. An upload falls back to a picture made in the browser. Deleting all data goes
 * to the server first and only then empties the local copies.
 */
import { get } from 'svelte/store';
import { currentUser } from '@/app/session';
import type { CurrentUser } from '@/domain/records';
import { now } from '@/platform/clock';
import { cacheRead } from './copies';
import { COPIES, openOfflineDb } from './database';
import { read, write, type Call } from './exchange';
import { readOutbox, settle } from './outbox';
import { shrinkPhotoForOutbox } from './photo';
import type { Routes } from './routes';
import { isNetworkError } from './server';
import { offlineState } from './state';

/**
 * A query string is accepted after `workouts`, `calories-out` and `latest`, but not after `status`
 * or `adaptive-tdee`: `/api/wellness/latest?x=1` matches, `/api/goals/adaptive-tdee?x=1` doesn't.
 */
const KEPT =
  /^\/api\/(wellness\/([\w-]+\/workouts(\?|$)|[\w-]+\/status$|(calories-out|latest)(\?|$))|goals\/adaptive-tdee$)/;

/** What was measured, and learnt from it, stays true without a connection. */
export const isKept = (method: string, path: string) => method === 'GET' && KEPT.test(path);

export const keptRead = (call: Call) =>
  read<unknown>(call, {
    kind: 'wellness',
    keep: (turn, answer) => cacheRead(turn, call.path, answer),
    recall: async (turn) => (await turn.objectStore('reads').get(call.path))?.body,
    show: (answer) => answer,
  });

/**
 * If several of these entries share a parcel, `bodyOf` merges their bodies and later fields win:
 * `{a: 1}`, then `{a: 2, b: 3}` gives `{a: 2, b: 3}`.
 */
const changeProfile = ({ path, body, send }: Call) =>
  write<{ user: CurrentUser }>({
    kind: 'requests',
    entry: {
      ...{ type: 'request', kind: 'your profile', key: 'profile', method: 'PUT', path, body },
      at: now().getTime(),
    },
    send,
    preview: async () => ({
      user: { ...get(currentUser)!, ...body },
      queued: true,
      offline: true,
    }),
  });

/** Without a connection the picture itself stands where its address will be. */
async function upload({ body, isWhole, send }: Call): Promise<{ url: string }> {
  try {
    if (isWhole || get(offlineState).online) return await send();
  } catch (error) {
    // A refusal by the server must reach the caller; only a lost connection leads to the local
    // picture.
    if (isWhole || !isNetworkError(error)) throw error;
  }
  return { url: await shrinkPhotoForOutbox((body as unknown as FormData).get('file') as File) };
}

/** What is deleted on the server must not come back from here. */
async function eraseAll({ send }: Call): Promise<unknown> {
  // If this rejects, nothing stored here is touched.
  const answer = await send();
  const db = await openOfflineDb();
  // Waiting settings and requests stay in the outbox.
  const waiting = (await readOutbox(db)).filter(
    ({ type }) => type === 'diary' || type === 'catalog',
  );
  // `settle` raises the count of these kinds, so reads already under way can notice that their
  // answer may be outdated.
  const kinds = ['foods', 'meals', 'diary', 'activity', 'fasts'];
  await settle(db, waiting, kinds, async (turn) => {
    for (const store of COPIES) await turn.objectStore(store).clear();
  });
  return answer;
}

export const others: Routes = {
  'PUT /api/auth/profile': changeProfile,
  'POST /api/upload': upload,
  'DELETE /api/data': eraseAll,
};
