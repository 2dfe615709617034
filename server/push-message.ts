import {
  PUSH_SERVICES,
  pushServiceRequest,
  type PushMessage,
  type PushServiceRequest,
  type PushServiceId,
} from '@/domain/push-services';
import { refuse, refuseFor } from './input';

const PATIENCE = 10_000;

function requestFor(...asked: Parameters<typeof pushServiceRequest>): PushServiceRequest {
  try {
    return pushServiceRequest(...asked);
  } catch (error) {
    return refuseFor(error);
  }
}

/** Sends through somebody's push service, with the settings that they keep here. */
export async function sendPush(
  service: PushServiceId,
  settings: Record<string, unknown>,
  message: PushMessage,
): Promise<void> {
  const { url, headers, body } = requestFor(service, settings, message);
  const { name } = PUSH_SERVICES[service];
  const response = await fetch(url, {
    method: 'POST',
    headers,
    body,
    redirect: 'manual',
    signal: AbortSignal.timeout(PATIENCE),
  }).catch(() => refuse('server.silent', 502, { name }));
  if (!response.ok) refuse('server.answered', 502, { name, status: response.status });
}
