import { getSetting } from '@/app/settings';
import { request, type ServerError } from '@/app/server/request';
import {
  PUSH_SERVICE_FIELDS,
  PUSH_SERVICES,
  pushRefusal,
  pushServiceRequest,
  type PushMessage,
  type PushServiceId,
} from '@/domain/push-services';
import { phoneRequest } from '@/platform/http';
import { isNative } from '@/platform/native';

/**
 * Sends a message through the person's push service. A browser may not call the service, so the
 * server does, with the settings that it has stored. `byServer` sends from a phone in the same way.
 */
export async function sendPush(
  service: PushServiceId,
  message: PushMessage,
  { byServer = !isNative } = {},
): Promise<void> {
  const fields = Object.fromEntries(PUSH_SERVICE_FIELDS.map((field) => [field, getSetting(field)]));
  const { url, body, headers } = pushServiceRequest(service, fields, message);
  if (isNative && !byServer) {
    const { status } = await phoneRequest('POST', url, body, headers);
    const refusal = pushRefusal(service, status);
    if (refusal) throw refusal;
    return;
  }
  try {
    await request('POST', '/api/settings/push-test', { body: { service, ...message } });
  } catch (error) {
    const { reason, status } = error as ServerError;
    const { name } = PUSH_SERVICES[service];
    throw status ? new Error(reason ?? `${name} proxy ${status}`) : error;
  }
}
