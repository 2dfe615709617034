import { request } from '@/app/server/request';
import type { SharingStatus } from '@/domain/records';

/*
 * These requests always go to the server. While it is away, a list of what others share may be
 * empty, but nobody may be told that they share nothing themselves.
 */

export type SharedKind = 'foods' | 'meals' | 'recipes';
export type Visibility = 'private' | 'group' | 'specific';
export interface ShareMember {
  id: number;
  name: string;
}

export const readSharing = () => request<SharingStatus>('GET', '/api/app-config/sharing');
export const readMembers = () => request<ShareMember[]>('GET', '/api/auth/users/list');
/** Saves a setting of the whole server, or of the person if the key is one of theirs. */
export const keepChoice = (key: string, value: string) =>
  request('PUT', '/api/app-config', { body: { key, value } });
/** Shares all records of one kind that the person has. */
export const shareAll = (kind: SharedKind, visibility: Visibility, user_ids: number[]) =>
  request('POST', '/api/foods/bulk-share', { body: { visibility, targets: [kind], user_ids } });
