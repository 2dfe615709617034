import { accessIn } from '@/app/navigation';
import { showError, showSuccess } from '@/app/notices';

/** A provider leads a browser back to the page's address with the result in it: told once, it goes. */
export function takeReturn(): void {
  const access = accessIn(new URLSearchParams(location.search));
  if (!access) return;
  history.replaceState(history.state, '', location.pathname + location.hash);
  if (access.isGiven) showSuccess(`${access.name} connected!`);
  else showError(`${access.name}: ${access.reason}`);
}
