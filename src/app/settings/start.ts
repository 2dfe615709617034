import { loadSecrets } from '@/platform/secrets';
import { currentUser, onAccountChange } from '../session';
import { adoptPlainSecrets, migrateSettingScope } from './scopes';
import { followChanges, reloadSettingStores } from './stores';

/** Called once, before the first screen: from here on every store shows what is kept. */
export async function startSettings(): Promise<void> {
  await loadSecrets();
  migrateSettingScope();
  adoptPlainSecrets();
  followChanges();
  onAccountChange(() => reloadSettingStores({ force: true }));
  currentUser.subscribe(() => reloadSettingStores());
}
