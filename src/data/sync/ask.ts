import { request, ServerError } from '@/app/server/request';
import { endSession } from '@/app/session';
import { translate } from '@/i18n';
import type { Task } from './task';

/** How many milliseconds a request waits without a sign of life from the server. */
const PATIENCE = 30_000;

/** Sends a request for a task. If the server no longer knows the session, the session ends here, too. */
export async function ask<Answer>(
  { signal, current }: Task,
  method: 'GET' | 'POST' | 'PUT' | 'DELETE',
  path: string,
  body?: object,
): Promise<Answer> {
  try {
    return await request<Answer>(method, path, { body, signal, timeout: PATIENCE });
  } catch (cause) {
    const { status } = cause as ServerError;
    if (!status) throw cause;
    // A late answer to an old session says nothing about the new one.
    if (status === 401 && current()) {
      console.warn('[sync] received 401 — clearing local auth so the user can re-sign-in');
      await endSession();
    }
    const text = translate(method === 'GET' ? 'sync.pull_failed' : 'sync.push_failed', { status });
    throw new ServerError(text, { status, cause });
  }
}
