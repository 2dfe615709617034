import { get } from 'svelte/store';
import type { CurrentUser } from '@/domain/records';
import { deviceStorage } from '@/platform/browser-storage';
import { now } from '@/platform/clock';
import { getAuthToken, getServerUrl, isNative } from '../runtime';
import { accountChanged, currentUser, LOCAL_USER, userMgmtActive } from './state';

/** The number under which this device keeps a person's settings, drafts and copies; see `storageIdOf`. */
const ID = 'hv:userId';
const USER = 'zv:cachedUser';
const ACCOUNTS = 'zv:cachedUserMgmt';
const CSRF = 'zv:csrf';

const keep = (key: string, value: string | null | undefined) =>
  value ? localStorage.setItem(key, value) : localStorage.removeItem(key);

export const storedUserId = () => localStorage.getItem(ID) || null;

/** The id that this page uses. */
let ownId: string | null = null;

/** Whether another tab has stored somebody else since this was last asked. */
export function hasChangedHands(): boolean {
  const before = ownId;
  ownId = storedUserId();
  return ownId !== before;
}

function keepId(id: number | null): void {
  ownId = id === null ? null : String(id);
  keep(ID, ownId);
}

/** Returns the user who was signed in last, for a start without a network. */
export function storedUser(): CurrentUser | null {
  const user = deviceStorage.readJson<CurrentUser>(USER);
  return user?.id ? user : null;
}

/** Whether the server had accounts when it last answered, or null if it never has. */
export function storedUserMgmt(): boolean | null {
  const stored = localStorage.getItem(ACCOUNTS);
  return stored === null ? null : stored === '1';
}

export function setUserMgmt(active: boolean): void {
  userMgmtActive.set(active);
  // If this can't be stored, the server says it again at the next start.
  deviceStorage.write(ACCOUNTS, active ? '1' : '0');
}

export const keepCsrf = (csrf: string | null | undefined) => keep(CSRF, csrf);

/** Under this key a browser remembers which number belongs to which user name. */
const PLACES = 'zv:places';
const nameOf = ({ username }: CurrentUser) => username.toLowerCase();

function readPlaces(): Map<string, number> {
  const places = new Map<string, number>(JSON.parse(localStorage.getItem(PLACES) ?? '[]'));
  // Earlier versions didn't remember the name of the person who is signed in.
  const [user, id] = [storedUser(), storedUserId()];
  if (user && id && !places.has(nameOf(user))) places.set(nameOf(user), Number(id));
  return places;
}
const writePlaces = (places: Map<string, number>) =>
  localStorage.setItem(PLACES, JSON.stringify([...places]));

export const isKnownHere = (user: CurrentUser) => !isNative && readPlaces().has(nameOf(user));

/**
 * The number under which this device keeps what belongs to a person. On a phone it is their id. In a browser
 * it is the first id that their user name had here, because a new server may give that id to somebody else.
 */
export function storageIdOf(user: CurrentUser): number {
  if (isNative) return user.id;
  const places = readPlaces();
  const last = storedUser();
  const isRenamed =
    last?.id === user.id && !!last.created_at && last.created_at === user.created_at;
  const isTaken = [...places.values()].includes(user.id);
  const known = places.get(nameOf(isRenamed ? last : user));
  // If somebody else has that number, the time gives one that no server uses as an id.
  const place = known ?? (isTaken ? now().getTime() * 1000 : user.id);
  if (isRenamed) places.delete(nameOf(last));
  writePlaces(places.set(nameOf(user), place));
  return place;
}

/** Stores the account as the server described it, so that a reload finds it without a network. */
export function keepAccount(user: CurrentUser): void {
  keepId(storageIdOf(user));
  keep(USER, JSON.stringify(user));
}

/** Stores that there is no account. Only a phone alone has an id for its settings all the same. */
export function keepLocalUser({ setUserId = true } = {}): void {
  keepId(setUserId ? LOCAL_USER.id : null);
  localStorage.removeItem(USER);
}

export function forgetPerson(): void {
  const places = readPlaces();
  keepId(null);
  for (const key of [USER, CSRF]) localStorage.removeItem(key);
  if (!isNative) writePlaces(places);
}

/** Call `keepAccount` first, because settings are read by the stored id. */
export function showPerson(user: CurrentUser): void {
  const before = get(currentUser);
  if (before && before.id !== user.id) accountChanged();
  currentUser.set(user);
}

const readSession = () =>
  [getServerUrl(), storedUserId(), getAuthToken() ?? localStorage.getItem(CSRF)].join('\n');

/**
 * Remembers the current session, or one of before, and returns a function that says whether it still
 * is the same. An answer for one person must not be used for the next.
 */
export const sameSession =
  (begun = readSession()): (() => boolean) =>
  () =>
    readSession() === begun;
