import {
  PUSH_SERVICES,
  pushServiceRequest,
  type PushMessage,
  type PushServiceRequest,
  type PushServiceId,
} from '@/domain/push-services';
import { Refusal, refuse, refuseFor } from './input';

/**
 * In milliseconds. `fetch` gives up a connection after ten seconds, so if this time runs out,
 * the service has received the request.
 */
const PATIENCE = 15_000;
/** The status of the error if the service received the request but didn't answer. */
const SILENT = 504;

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
  }).catch((error: Error) =>
    refuse('server.silent', error.name === 'TimeoutError' ? SILENT : 502, { name }),
  );
  if (!response.ok) refuse('server.answered', 502, { name, status: response.status });
}

/**
 * Like `sendPush`, but doesn't throw if the service received the message and didn't answer in time.
 * Use it where a failed message is sent again, so that none arrives twice.
 */
export async function sendPushOnce(...asked: Parameters<typeof sendPush>): Promise<void> {
  try {
    await sendPush(...asked);
  } catch (error) {
    if (!(error instanceof Refusal) || error.status !== SILENT) throw error;
    console.warn('[push]', error.message);
  }
}
