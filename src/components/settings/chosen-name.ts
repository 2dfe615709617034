import { LOCAL_USER } from '@/app/session';
import type { CurrentUser } from '@/domain/records';

/** What somebody wants to be called, or nothing: who uses a phone alone has a name by default. */
export function chosenName(user: Pick<CurrentUser, 'nickname' | 'full_name'> | null): string {
  const full = user?.full_name?.trim() ?? '';
  return user?.nickname?.trim() || (full === LOCAL_USER.full_name ? '' : full);
}
