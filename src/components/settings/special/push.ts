import { settings } from '@/app/settings';
import { isNative } from '@/app/runtime';
import { writeSettings } from '@/data/api/account';
import { PUSH_FIELDS } from '@/domain/push-services';

/**
 * A browser's server sends with the settings that it holds, also where it has no accounts to carry
 * settings for. Resolves once it has them.
 */
export async function tellServer(): Promise<void> {
  if (isNative) return;
  await writeSettings(
    Object.fromEntries(PUSH_FIELDS.map((field) => [field, settings[field].get()])),
  );
}
