import { getServerUrl, isNative } from '@/app/runtime';
import type { DateKey } from '@/domain/records';
import { ZvApi } from './index';

/**
 * Whether this device may celebrate a goal, because only the first of a person's devices does. A
 * phone alone always may, and so may a device that can't reach the server. It names its own date,
 * because a server without accounts may not know where the person lives.
 */
export async function claimCelebration(key: string, date: DateKey): Promise<boolean> {
  if (isNative && !getServerUrl()) return true;
  return ZvApi.post<{ fired?: boolean }>('/api/settings/claim-celebration', { key, date }).then(
    ({ fired }) => !!fired,
    () => true,
  );
}

/** Whether the person's push service has refused the server's last message. */
export const hasRefusedPush = async (): Promise<boolean> =>
  !!(await ZvApi.get<{ refused?: boolean }>('/api/settings/push-state')).refused;
