import { accessIn } from '@/app/navigation';
import { showError, showSuccess } from '@/app/notices';
import { translate } from '@/i18n';

/**
 * Shows the result with which a provider has sent the browser back, and removes it from the page's
 * address.
 */
export function takeReturn(): void {
  const access = accessIn(new URLSearchParams(location.search));
  if (!access) return;
  history.replaceState(history.state, '', location.pathname + location.hash);
  if (access.isGiven) showSuccess(translate('shell.provider_connected', { name: access.name }));
  else showError(`${access.name}: ${access.reason}`);
}
