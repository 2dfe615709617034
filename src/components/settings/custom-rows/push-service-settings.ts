import { settings } from '@/app/settings';
import { isNative } from '@/app/runtime';
import { writeSettings } from '@/data/api/account';
import { PUSH_SERVICE_FIELDS } from '@/domain/push-services';

/**
 * The server sends a browser's notifications, with the push settings that it has stored. Without accounts
 * it gets them only from here. Resolves once it has them.
 */
export async function storePushServiceSettings(): Promise<void> {
  if (isNative) return;
  await writeSettings(
    Object.fromEntries(PUSH_SERVICE_FIELDS.map((field) => [field, settings[field].get()])),
  );
}
