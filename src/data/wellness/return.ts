import { accessIn } from '@/app/navigation';
import { showError, showSuccess } from '@/app/notices';

/**
 * Shows the result with which a provider has sent the browser back, and removes it from the page's
 * address.
 */
export function takeReturn(): void {
  const access = accessIn(new URLSearchParams(location.search));
  if (!access) return;
  history.replaceState(history.state, '', location.pathname + location.hash);
  if (access.isGiven) showSuccess(`${access.name} connected!`);
  else showError(`${access.name}: ${access.reason}`);
}
