import { loadSecrets } from '@/platform/secrets';
import { currentUser, onAccountChange } from '../session';
import { adoptPlainSecrets, migrateSettingScope } from './scopes';
import { followChanges, reloadSettingStores } from './stores';

/** Called once, before the first screen. After it every store shows the stored setting. */
export async function startSettings(): Promise<void> {
  await loadSecrets();
  migrateSettingScope();
  adoptPlainSecrets();
  followChanges();
  onAccountChange(() => reloadSettingStores({ force: true }));
  currentUser.subscribe(() => reloadSettingStores());
}
