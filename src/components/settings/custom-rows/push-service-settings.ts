import { settings } from '@/app/settings';
import { isNative } from '@/app/runtime';
import { writeSettings } from '@/data/api/account';
import { PUSH_SERVICE_FIELDS } from '@/domain/push-services';

/**
 * Sends the push settings to the server, because it sends the notifications for browsers. On a
 * server without accounts it gets them only in this way.
 */
export async function storePushServiceSettings(): Promise<void> {
  if (isNative) return;
  await writeSettings(
    Object.fromEntries(PUSH_SERVICE_FIELDS.map((field) => [field, settings[field].get()])),
  );
}
