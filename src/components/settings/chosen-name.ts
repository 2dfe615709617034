import { LOCAL_USER } from '@/app/session';
import type { CurrentUser } from '@/domain/records';

/** The name that a person has entered; empty for the default name on a phone alone. */
export function chosenName(user: Pick<CurrentUser, 'nickname' | 'full_name'> | null): string {
  const full = user?.full_name?.trim() ?? '';
  return user?.nickname?.trim() || (full === LOCAL_USER.full_name ? '' : full);
}
