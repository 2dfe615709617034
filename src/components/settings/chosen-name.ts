import { LOCAL_USER } from '@/app/session';
import type { CurrentUser } from '@/domain/records';

/**
 * Returns the name that the person has entered. On a phone alone it is empty if there is only the
 * default name.
 */
export function chosenName(user: Pick<CurrentUser, 'nickname' | 'full_name'> | null): string {
  const full = user?.full_name?.trim() ?? '';
  return user?.nickname?.trim() || (full === LOCAL_USER.full_name ? '' : full);
}
