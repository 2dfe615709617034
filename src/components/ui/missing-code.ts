import { showError } from '@/app/notices';
import { explain } from '@/app/server/explain';
import { MissingCode } from '@/platform/scripts';

/**
 * Called when something that was tapped couldn't be loaded. If the server has a newer page, this one is
 * reloaded, because it would never find its files again.
 */
export function reportMissingCode(error: unknown): void {
  if (error instanceof MissingCode && error.isOutdated) location.reload();
  else showError(explain(error));
}
