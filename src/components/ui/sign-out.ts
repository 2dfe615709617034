import { isNative } from '@/app/runtime';
import { logout } from '@/data/account';

/**
 * Signs out. A phone then loads the page anew. The page fades only after signing out, because that may ask a
 * question first.
 */
export async function signOut(): Promise<void> {
  await logout();
  if (!isNative) return;
  document.body.classList.add('leaving');
  setTimeout(() => location.reload(), 350);
}
