import { get } from 'svelte/store';
import type { CurrentUser } from '@/domain/records';
import { getAuthToken, getServerUrl } from '../runtime';
import { accountChanged, currentUser, LOCAL_USER, userMgmtActive } from './state';

/** Names the scope of the settings and of a browser's copies. */
const ID = 'hv:userId';
const USER = 'zv:cachedUser';
const ACCOUNTS = 'zv:cachedUserMgmt';
const CSRF = 'zv:csrf';

const keep = (key: string, value: string | null | undefined) =>
  value ? localStorage.setItem(key, value) : localStorage.removeItem(key);

export const storedUserId = () => localStorage.getItem(ID) || null;

/** The id that this page goes by. */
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

/** Whoever was signed in last, for a start without a network. */
export function keptUser(): CurrentUser | null {
  try {
    const user = JSON.parse(localStorage.getItem(USER) ?? 'null') as CurrentUser | null;
    return user?.id ? user : null;
  } catch {
    return null;
  }
}

/** Whether the server had accounts when last heard; null when it never said. */
export function keptUserMgmt(): boolean | null {
  const kept = localStorage.getItem(ACCOUNTS);
  return kept === null ? null : kept === '1';
}

export function setUserMgmt(active: boolean): void {
  userMgmtActive.set(active);
  try {
    keep(ACCOUNTS, active ? '1' : '0');
  } catch {
    // A full storage. The server says it again at the next start.
  }
}

export const keepCsrf = (csrf: string | null | undefined) => keep(CSRF, csrf);

/** Keeps an account as the server described it. A reload finds it, also without a network. */
export function keepAccount(user: CurrentUser): void {
  keepId(user.id);
  keep(USER, JSON.stringify(user));
}

/** Keeps that there is no account. Only a phone alone has an id for its settings all the same. */
export function keepLocalUser({ setUserId = true } = {}): void {
  keepId(setUserId ? LOCAL_USER.id : null);
  localStorage.removeItem(USER);
}

export function forgetPerson(): void {
  keepId(null);
  for (const key of [USER, CSRF]) localStorage.removeItem(key);
}

/** To be kept before: settings are read by the id that is stored. */
export function showPerson(user: CurrentUser): void {
  const before = get(currentUser);
  if (before && before.id !== user.id) accountChanged();
  currentUser.set(user);
}

/**
 * Remembers whose session it is; the answer tells later whether it still is the same. What was asked
 * for one person must not be believed of the next.
 */
export function sameSession(): () => boolean {
  const read = () =>
    [getServerUrl(), storedUserId(), getAuthToken() ?? localStorage.getItem(CSRF)].join('\n');
  const begun = read();
  return () => read() === begun;
}
