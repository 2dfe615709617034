import { openDB, type IDBPDatabase } from 'idb';
import { getServerUrl, portableAssetUrl } from '@/app/runtime';
import { storedUserId } from '@/app/session';
import { HOUR } from '@/domain/lengths-of-time';
import { pickIdentity, type Picked } from '@/domain/pick-identity';
import { deviceStorage } from '@/platform/browser-storage';
import { now } from '@/platform/clock';

/*
 * Keeps what was typed in an editor and not saved, for a few hours. Leaving the screen, a reload or
 * a killed app doesn't lose it. The text is in the local storage, a photo in a database of its own.
 * Editors must work without either, so nothing here throws.
 */

export type Editor = 'food' | 'meal';
/** What drafts are about. A day's note has its date as the id. */
type Drafted = Editor | 'note';
/** The two names under which editors keep the photo in their state. */
interface Pictured {
  imgUrl?: string | null;
  photoPreviewUrl?: string | null;
}

const MOST_AGE = 4 * HOUR;
const MOVED = 'zv:drafts:scoped';
const UNSCOPED = /^zv:(food|meal):draft:/;
const IN_EDITOR = /^zv:(u[^:]+:)?(food|meal):draft:/;
const DRAFT = /^zv:(u[^:]+:)?(food|meal|note):draft:/;

/**
 * Returns the part of a draft's key that names the person and their server. Empty if nobody is
 * signed in.
 */
export function draftScope(): string {
  try {
    const user = storedUserId();
    const server = (getServerUrl() ?? '').trim().replace(/\/+$/, '').toLowerCase();
    const address = server.replace(/^https?:\/\//, '').replaceAll(':', '_');
    return user ? `u${user}${address && `@${address}`}:` : '';
  } catch {
    return '';
  }
}

interface Draft {
  /** When it was left, in milliseconds. */
  at?: number;
  state?: unknown;
}

/** Returns the key for the draft of a saved record, of one taken from a source, or of a new one. */
export function draftKey(drafted: Drafted, id?: unknown, prefill?: Picked | null): string {
  const known = id != null && id !== '' && id !== 'undefined';
  const picked = known ? null : pickIdentity(prefill);
  const tail = known ? `edit:${id}` : picked === null ? 'new' : `pick:${picked}`;
  return `zv:${draftScope()}${drafted}:draft:${tail}`;
}

/** Returns the keys of all drafts of the person signed in that are about the same. */
export const draftKeys = (drafted: Drafted): string[] =>
  deviceStorage.keys().filter((key) => key.startsWith(`zv:${draftScope()}${drafted}:draft:`));

/** Whether a draft is a meal if a meal is wanted, and a recipe if that is. */
export const isSameKind = (draft: unknown, isRecipe: boolean | undefined): boolean =>
  ((draft ?? {}) as { isRecipe?: boolean }).isRecipe === isRecipe;

/**
 * Returns the key for a new record. People who come back to an unfinished one no longer know which
 * name or barcode they began with, so the draft that was left last counts. One of the other kind is
 * another record.
 */
export function newItemKey(editor: Editor, isRecipe?: boolean): string {
  const plain = draftKey(editor);
  const named = plain.replace(/new$/, 'pick:name:');
  const leftAt = (key: string) => deviceStorage.readJson<Draft>(key)?.at ?? 0;
  const [latest = plain] = deviceStorage
    .keys()
    .filter((key) => key.startsWith(plain) || key.startsWith(named))
    .filter((key) => isSameKind(deviceStorage.readJson<Draft>(key)?.state, isRecipe))
    .sort((a, b) => leftAt(b) - leftAt(a));
  return latest;
}

/**
 * Saves a draft. If it has no photo, the text says so, because otherwise the record's own photo
 * would come back.
 */
export function saveDraft(key: string, state: object): void {
  const { imgUrl, photoPreviewUrl, ...rest }: Pictured = state;
  const shown = imgUrl || photoPreviewUrl;
  // The address that this page shows may end with it.
  const photo = shown && portableAssetUrl(shown);
  void (photo ? saveDraftImg(key, photo) : clearDraftImg(key));
  const text = photo ? rest : state;
  deviceStorage.write(key, JSON.stringify({ at: now().getTime(), state: text }));
}

export function loadDraft<State>(key: string, { maxAgeMs = MOST_AGE } = {}): State | null {
  const draft = deviceStorage.readJson<Draft>(key);
  if (!draft) return null;
  if (draft.at && draft.state && now().getTime() - draft.at <= maxAgeMs)
    return draft.state as State;
  clearDraft(key);
  return null;
}

export function clearDraft(key: string): void {
  deviceStorage.write(key, null);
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

/** Resolves when the work is done or has failed. Without a database there are no photos. */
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

const clearDraftImg = async (key: string): Promise<void> =>
  void (await withPhotos((photos) => photos.delete('imgs', photoKey(key))));

export const loadDraftImg = (key: string, { maxAgeMs = MOST_AGE } = {}): Promise<string | null> =>
  withPhotos(async (photos) => {
    const photo = await photos.get('imgs', photoKey(key));
    const isOld = photo?.at && now().getTime() - photo.at > maxAgeMs;
    if (isOld) await photos.delete('imgs', photoKey(key));
    return (!isOld && photo?.dataUrl) || null;
  });

/** Returns a function that saves the latest state once the person has stopped typing for a moment. */
export function makeDebouncedPersist(key: string, delay = 400) {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let waiting: object | undefined;

  function cancel() {
    clearTimeout(timer);
    waiting = undefined;
  }
  /** Saves the latest state at once, because the page may be closed in a moment. */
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

const keysLike = (pattern: RegExp) => deviceStorage.keys().filter((key) => pattern.test(key));

const movePhoto = (from: string, to: string) =>
  withPhotos(async (photos) => {
    const { store, done } = photos.transaction('imgs', 'readwrite');
    const photo = await store.get(photoKey(from));
    if (photo) await store.put(photo, photoKey(to));
    await store.delete(photoKey(from));
    await done;
  });

/**
 * Moves drafts from a time when their keys didn't name a person. Runs once per device. If there is
 * no room for a copy, the draft stays, and the next start tries again.
 */
export function migrateUnscopedDrafts(): void {
  if (deviceStorage.read(MOVED) === '1') return;
  const scope = draftScope();
  for (const key of keysLike(UNSCOPED)) {
    if (!scope) {
      clearDraft(key);
      continue;
    }
    const scoped = key.replace('zv:', `zv:${scope}`);
    if (!deviceStorage.write(scoped, deviceStorage.read(key))) return;
    deviceStorage.write(key, null);
    void movePhoto(key, scoped);
  }
  deviceStorage.write(MOVED, '1');
}

/** Deletes the drafts of the person signed in. */
export function clearDrafts(): void {
  const scope = `zv:${draftScope()}`;
  for (const key of keysLike(DRAFT)) if (key.startsWith(scope)) clearDraft(key);
}

/**
 * Deletes drafts that are too old or can't be read, whoever they belong to. A note stays until it is
 * saved.
 */
export function sweepDrafts(): void {
  // An earlier version wrote this draft for every meal without an id.
  clearDraft('zv:meal:draft:edit:undefined');
  migrateUnscopedDrafts();
  for (const key of keysLike(IN_EDITOR)) loadDraft(key);
}
