import { startSettings } from '@/app/settings';
import { followServerSettings, followSettings, loadServerSettings, openSession } from '@/data/account';
import { flushOutbox, wireOffline } from '@/data/offline';
import { installDay } from '@/day';

/** What the app in a browser does when it is opened, but for its screens. */
export async function open() {
  await startSettings();
  installDay();
  followSettings();
  wireOffline();
  await openSession();
  followServerSettings();
  return {
    async sync() {
      const ok = await flushOutbox();
      await loadServerSettings();
      return ok ? { ok } : { ok, reason: 'busy' as const };
    },
  };
}
