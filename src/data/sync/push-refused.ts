import { getMeta, setMeta } from '@/db';

const KEY = 'push_refused';

let known: boolean | undefined;

/** Stores what the server has last said about the person's push service. */
export async function notePushRefused(isRefused: boolean): Promise<void> {
  if (isRefused === known) return;
  await setMeta(KEY, isRefused ? 'true' : '');
  known = isRefused;
}

/**
 * Whether the person's push service has refused the server's last message. Until it takes one, this
 * phone reminds them.
 */
export const isPushRefused = async () => !!(await getMeta(KEY));
