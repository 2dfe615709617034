import { openDB, type IDBPDatabase } from 'idb';
import { getServerUrl } from '@/app/runtime';
import { storedUserId } from '@/app/session';
import { pickIdentity, type Picked } from '@/domain/pick-identity';
import { now } from '@/platform/clock';

/*
 * What was typed in an editor and not saved yet, for a few hours: leaving the screen, a reload or a
 * killed app takes none of it. Text lies in the local storage, a photo in a database of its own. An
 * editor must work without either, so nothing here throws.
 */

export type Editor = 'food' | 'meal';
/** What an editor's state may call its photo; the rest is its own business. */
interface Pictured {
  imgUrl?: string | null;
  photoPreviewUrl?: string | null;
}

const FOUR_HOURS = 4 * 60 * 60 * 1000;
const MOVED = 'zv:drafts:scoped';
const UNSCOPED = /^zv:(food|meal):draft:/;
const DRAFT = /^zv:(u[^:]+:)?(food|meal):draft:/;

function quietly<Result>(run: () => Result): Result | undefined {
  try {
    return run();
  } catch {
    return undefined;
  }
}

/** Whose drafts are found: the person's on this server. The empty text while there is nobody. */
export const draftScope = () =>
  quietly(() => {
    const user = storedUserId();
    const server = (getServerUrl() ?? '').trim().replace(/\/+$/, '').toLowerCase();
    const place = server.replace(/^https?:\/\//, '').replaceAll(':', '_');
    return user ? `u${user}${place && `@${place}`}:` : '';
  }) ?? '';

/** Names the draft of a saved item, of one taken from a source, or of a new one. */
export function draftKey(editor: Editor, id?: unknown, prefill?: Picked | null): string {
  const known = id != null && id !== '' && id !== 'undefined';
  const picked = known ? null : pickIdentity(prefill);
  const tail = known ? `edit:${id}` : picked === null ? 'new' : `pick:${picked}`;
  return `zv:${draftScope()}${editor}:draft:${tail}`;
}

/**
 * Of an item that is made from nothing: the one that was left last, also when it had a name to begin
 * with, or a barcode. Whoever comes back no longer knows what they had searched for.
 */
export function newItemKey(editor: Editor): string {
  const plain = draftKey(editor);
  const named = plain.replace(/new$/, 'pick:name:');
  const left = (key: string) => JSON.parse(localStorage.getItem(key)!).at as number;
  const found = quietly(() =>
    Object.keys(localStorage)
      .filter((key) => key.startsWith(plain) || key.startsWith(named))
      .sort((a, b) => left(b) - left(a)),
  );
  return found?.[0] ?? plain;
}

/** The text of a draft without a photo says so: laid over the item, it takes the item's photo away. */
export function saveDraft(key: string, state: object): void {
  const { imgUrl, photoPreviewUrl, ...rest }: Pictured = state;
  const photo = imgUrl || photoPreviewUrl;
  void (photo ? saveDraftImg(key, photo) : clearDraftImg(key));
  const text = photo ? rest : state;
  const entry = JSON.stringify({ at: now().getTime(), state: text });
  quietly(() => localStorage.setItem(key, entry));
}

export const loadDraft = <Kept>(key: string, { maxAgeMs = FOUR_HOURS } = {}): Kept | null =>
  quietly(() => {
    const text = localStorage.getItem(key);
    if (text === null) return null;
    const entry = JSON.parse(text);
    if (entry?.at && entry.state && now().getTime() - entry.at <= maxAgeMs) return entry.state;
    clearDraft(key);
    return null;
  }) ?? null;

export function clearDraft(key: string): void {
  quietly(() => localStorage.removeItem(key));
  void clearDraftImg(key);
}

let opening: Promise<IDBPDatabase | null> | undefined;

const openPhotos = () =>
  (opening ??= openDB('zv-editor-drafts', 1, {
    upgrade: (database) => void database.createObjectStore('imgs'),
  }).catch(() => {
    opening = undefined;
    return null;
  }));

const photoKey = (key: string) => `${key}::img`;

/** Resolves once the work is done or has failed; without a database there are no photos. */
async function withPhotos<Result>(work: (photos: IDBPDatabase) => Promise<Result>) {
  try {
    const photos = await openPhotos();
    return photos && (await work(photos));
  } catch {
    return null;
  }
}

export const saveDraftImg = async (key: string, dataUrl: string): Promise<void> =>
  void (await withPhotos((photos) =>
    photos.put('imgs', { at: now().getTime(), dataUrl }, photoKey(key)),
  ));

export const clearDraftImg = async (key: string): Promise<void> =>
  void (await withPhotos((photos) => photos.delete('imgs', photoKey(key))));

export const loadDraftImg = (key: string, { maxAgeMs = FOUR_HOURS } = {}): Promise<string | null> =>
  withPhotos(async (photos) => {
    const kept = await photos.get('imgs', photoKey(key));
    const old = kept?.at && now().getTime() - kept.at > maxAgeMs;
    if (old) await photos.delete('imgs', photoKey(key));
    return (!old && kept?.dataUrl) || null;
  });

/** Keeps the last state of a burst, once it pauses. */
export function makeDebouncedPersist(key: string, delay = 400) {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let waiting: object | undefined;

  function cancel() {
    clearTimeout(timer);
    waiting = undefined;
  }
  /** Keeps at once what still waits: the page may be gone in a moment. */
  function flush() {
    const state = waiting;
    cancel();
    if (state) saveDraft(key, state);
  }
  function persist(state: object) {
    cancel();
    waiting = state;
    timer = setTimeout(flush, delay);
  }
  return Object.assign(persist, { cancel, flush });
}

const keysLike = (pattern: RegExp) => Object.keys(localStorage).filter((key) => pattern.test(key));

const movePhoto = (from: string, to: string) =>
  withPhotos(async (photos) => {
    const turn = photos.transaction('imgs', 'readwrite');
    const kept = await turn.store.get(photoKey(from));
    if (kept) await turn.store.put(kept, photoKey(to));
    await turn.store.delete(photoKey(from));
    await turn.done;
  });

/**
 * Once per device: drafts of a time when keys did not say whose they are. Where a copy finds no room the
 * draft stays, and the next start tries again.
 */
export function migrateUnscopedDrafts(): void {
  quietly(() => {
    if (localStorage.getItem(MOVED) === '1') return;
    const scope = draftScope();
    for (const key of keysLike(UNSCOPED)) {
      if (!scope) {
        clearDraft(key);
        continue;
      }
      const scoped = key.replace('zv:', `zv:${scope}`);
      localStorage.setItem(scoped, localStorage.getItem(key)!);
      localStorage.removeItem(key);
      void movePhoto(key, scoped);
    }
    localStorage.setItem(MOVED, '1');
  });
}

/** Of whoever is here now. */
export function clearDrafts(): void {
  const scope = `zv:${draftScope()}`;
  quietly(() => {
    for (const key of keysLike(DRAFT)) if (key.startsWith(scope)) clearDraft(key);
  });
}

/** Removes what is too old or can't be read, whoever it belongs to. */
export function sweepDrafts(): void {
  quietly(() => {
    // An earlier version wrote it for every meal that had no id yet.
    clearDraft('zv:meal:draft:edit:undefined');
    migrateUnscopedDrafts();
    for (const key of keysLike(DRAFT)) loadDraft(key);
  });
}
