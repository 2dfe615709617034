import { request } from '@/app/server/request';
import type { SharingStatus } from '@/domain/records';

/*
 * Who sees whose foods is asked of the server itself: a list that others share may be empty while it is
 * away, but nobody may be told that they share nothing.
 */

export type SharedKind = 'foods' | 'meals' | 'recipes';
export type Visibility = 'private' | 'group' | 'specific';
export interface ShareMember {
  id: number;
  name: string;
}

export const readSharing = () => request<SharingStatus>('GET', '/api/app-config/sharing');
export const readMembers = () => request<ShareMember[]>('GET', '/api/auth/users/list');
/** What holds for the server, or for the person where the key is theirs. */
export const keepChoice = (key: string, value: string) =>
  request('PUT', '/api/app-config', { body: { key, value } });
/** All that the person has of a kind. */
export const shareAll = (kind: SharedKind, visibility: Visibility, user_ids: number[]) =>
  request('POST', '/api/foods/bulk-share', { body: { visibility, targets: [kind], user_ids } });
