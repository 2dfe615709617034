import { request, wordsOf } from '@/app/server/request';
import type { CurrentUser } from '@/domain/records';
import type { NewAccount, OpenedSession } from './account';

export type Role = 'user' | 'admin';
export type HouseholdMember = Pick<
  CurrentUser,
  'id' | 'username' | 'full_name' | 'nickname' | 'role' | 'avatar_url'
>;
export interface PendingInvite {
  /** Revokes the invitation. Nobody can accept it with this token. */
  token: string;
  /** Empty if the invitation is passed on as a link. */
  email: string;
  role: Role;
  expires_at: string;
}
export interface InviteResult {
  sent?: boolean;
  /** The link to pass on if the invitation wasn't sent. */
  inviteUrl?: string;
  /** Why the invitation wasn't sent. */
  error?: string;
}
export type UserDataCounts = Partial<
  Record<
    'foods' | 'meals' | 'recipes' | 'diary_days' | 'activities' | 'workouts' | 'wellness_data',
    number
  >
>;

const PEOPLE = '/api/auth/users';
const INVITES = '/api/auth/invites';
/** The server answers only after its mail server has. */
const WITH_MAIL = 20_000;

export const readPeople = () => request<HouseholdMember[]>('GET', PEOPLE);
export const addPerson = (person: NewAccount & { role: Role }) =>
  request('POST', '/api/auth/register', { body: person, once: true });
export const changeRole = (id: number, role: Role) =>
  request('PUT', `${PEOPLE}/${id}/role`, { body: { role } });
export const setPasswordOf = (id: number, new_password: string) =>
  request('PUT', `${PEOPLE}/${id}/password`, { body: { new_password } });
export const countDataOf = (id: number) =>
  request<UserDataCounts>('GET', `${PEOPLE}/${id}/data-counts`);
/** Deletes somebody's account with everything that they saved. */
export const removePerson = (id: number) =>
  request('DELETE', `${PEOPLE}/${id}`, { timeout: 30_000, once: true });

export const readInvites = () => request<PendingInvite[]>('GET', INVITES);
export async function invite(role: Role, email?: string): Promise<InviteResult> {
  const options = { body: { email, role }, timeout: WITH_MAIL, once: true };
  const result = await request<InviteResult>('POST', '/api/auth/invite', options);
  return { ...result, error: wordsOf(result) };
}
export const revokeInvite = (token: string) =>
  request('DELETE', `${INVITES}/${encodeURIComponent(token)}`, { once: true });

/** Ends all accounts. The server's one user then has the data of the person who is signed in. */
export const removeAllAccounts = () =>
  request('DELETE', '/api/auth/management', { timeout: 30_000, once: true });

/** Settings of the whole server. */
export type ServerConfig = Partial<Record<string, string | number | boolean>>;
export const readServerConfig = () => request<ServerConfig>('GET', '/api/app-config');
export const writeServerConfig = (key: string, value: string) =>
  request('PUT', '/api/app-config', { body: { key, value } });
export const sendTestMail = (form: Record<string, string>) =>
  request<{ to?: string }>('POST', '/api/app-config/test-email', {
    body: form,
    timeout: WITH_MAIL,
  });

/** Links with which people who aren't signed in can reset a password or accept an invitation. */
export type LinkKind = 'reset' | 'invite';
export interface LinkHolder {
  username?: string;
  email?: string;
}
export const askForReset = (email: string) =>
  request('POST', '/api/auth/forgot-password', { session: false, body: { email } });
export const checkLink = (type: LinkKind, token: string) =>
  request<LinkHolder>('GET', `/api/auth/validate-token?${new URLSearchParams({ token, type })}`, {
    session: false,
  });
export const resetPassword = (token: string, password: string) =>
  request<OpenedSession>('POST', '/api/auth/reset-password', {
    session: false,
    body: { token, password },
    once: true,
  });
export const acceptInvite = (token: string, person: NewAccount) =>
  request<OpenedSession>('POST', '/api/auth/accept-invite', {
    session: false,
    body: { token, ...person },
    once: true,
  });
