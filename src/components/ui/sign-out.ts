import { isNative } from '@/app/runtime';
import { logout } from '@/data/account';

/**
 * Signs out, wherever a screen offers it. A phone starts the page anew, and fades it only then: nobody
 * answers a question on a page that can't be seen.
 */
export async function signOut(): Promise<void> {
  await logout();
  if (!isNative) return;
  document.body.classList.add('leaving');
  setTimeout(() => location.reload(), 350);
}
