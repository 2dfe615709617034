import { isNative } from '@/app/runtime';
import { logout } from '@/data/account';

/**
 * Signs out, and reloads the page on a phone. The page fades out only after signing out, because
 * that may ask a question first.
 */
export async function signOut(): Promise<void> {
  await logout();
  if (!isNative) return;
  document.body.classList.add('leaving');
  setTimeout(() => location.reload(), 350);
}
