import { currentUser } from '@/app/session';
import { ZvApi } from '@/data/api';
import { warmOfflineCatalog } from '@/data/offline';

/** In milliseconds. The first screen and its data come first. */
const PAUSE = 1500;

/**
 * Fetches the foods into the browser's copies soon after the start, so that they can be searched if the
 * connection goes.
 */
export function followCatalogue(): void {
  let warmed: number | undefined;
  currentUser.subscribe((user) => {
    if (user?.id === warmed) return;
    warmed = user?.id;
    if (user) setTimeout(() => void warmOfflineCatalog(ZvApi), PAUSE);
  });
}
