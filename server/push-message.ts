import {
  PUSH_SERVICES,
  pushRefusal,
  pushServiceRequest,
  type PushMessage,
  type PushServiceRequest,
  type PushServiceId,
} from '@/domain/push-services';
import type { Context } from './context';
import { Refusal, refuse, refuseFor } from './input';
import { noteAnswer } from './push-refusals';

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

const isSilent = (error: unknown) => error instanceof Refusal && error.status === SILENT;

async function send(
  service: PushServiceId,
  { url, headers, body }: PushServiceRequest,
): Promise<void> {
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
  const refusal = pushRefusal(service, response.status);
  if (refusal) refuseFor(refusal, 502);
}

interface Receiver {
  owner: number;
  service: PushServiceId;
  /** The settings that they keep here. */
  settings: Record<string, unknown>;
}

/** Sends through somebody's push service. */
export async function sendPush(
  { config }: Pick<Context, 'config'>,
  { owner, service, settings }: Receiver,
  message: PushMessage,
): Promise<void> {
  const request = requestFor(service, settings, message);
  try {
    await send(service, request);
    noteAnswer(config, owner, request, false);
  } catch (error) {
    if (!isSilent(error)) noteAnswer(config, owner, request, true);
    throw error;
  }
}

/**
 * Like `sendPush`, but doesn't throw if the service received the message and didn't answer in time.
 * Use it where a failed message is sent again, so that none arrives twice.
 */
export async function sendPushOnce(...asked: Parameters<typeof sendPush>): Promise<void> {
  try {
    await sendPush(...asked);
  } catch (error) {
    if (!isSilent(error)) throw error;
    console.warn('[push]', (error as Error).message);
  }
}
