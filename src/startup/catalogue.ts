import { currentUser } from '@/app/session';
import { ZvApi } from '@/data/api';
import { warmOfflineCatalog } from '@/data/offline';

/** The first screen comes first. */
const PAUSE = 1500;

/** Whoever opens a browser's diary has their foods there too, should the connection go before they look for one. */
export function followCatalogue(): void {
  let warmed: number | undefined;
  currentUser.subscribe((user) => {
    if (user?.id === warmed) return;
    warmed = user?.id;
    if (user) setTimeout(() => void warmOfflineCatalog(ZvApi), PAUSE);
  });
}
