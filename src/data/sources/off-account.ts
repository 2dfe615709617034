import { getServerUrl, isNative } from '@/app/runtime';
import { services } from '@/app/runtime/services';
import { request } from '@/app/server/request';
import { settings } from '@/app/settings';
import { MINUTE } from '@/domain/lengths-of-time';
import { translate } from '@/i18n';
import { parsed } from '@/platform/http';
import { askDirectly, refusal } from './ask';

/** A picture may take a while over a slow line. */
const PATIENCE = MINUTE;

/** The two forms of Open Food Facts: one for a product's text and values, and one for its picture. */
type Form = 'product_jqm2.pl' | 'product_image_upload.pl';

/**
 * Sends a form with the person's own Open Food Facts account. People without one use that of their
 * server, which keeps the password to itself.
 */
export async function sendToOff<Answer>(
  form: Form,
  fields: Record<string, string | File>,
): Promise<Answer> {
  const body = new FormData();
  for (const [name, value] of Object.entries(fields)) body.append(name, value);
  const [username, password] = [settings.offUsername.get(), settings.offPassword.get()];
  if (username && password) {
    body.append('user_id', username);
    body.append('password', password);
    const signal = AbortSignal.timeout(PATIENCE);
    const address = `${services.openFoodFacts}/cgi/${form}`;
    const { status, data } = await askDirectly(address, async () => {
      const response = await fetch(address, { method: 'POST', body, signal });
      return { status: response.status, data: parsed(await response.text()) };
    });
    if (typeof data !== 'object') throw refusal(address, status);
    return data as Answer;
  }
  if (isNative && !getServerUrl()) throw new Error(translate('food_sources.needs_off_account'));
  return request<Answer>('POST', `/api/off/${form}`, { body, timeout: PATIENCE });
}
