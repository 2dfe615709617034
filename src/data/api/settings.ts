import { getServerUrl, isNative } from '@/app/runtime';
import type { DateKey } from '@/domain/records';
import { ZvApi } from './index';

/**
 * Whether this device may celebrate: of a person's devices only the first one does. A phone alone has
 * nobody to ask, and who can't reach the server still celebrates once. What may be told after its day names it.
 */
export async function claimCelebration(key: string, date?: DateKey): Promise<boolean> {
  if (isNative && !getServerUrl()) return true;
  return ZvApi.post<{ fired?: boolean }>('/api/settings/claim-celebration', { key, date }).then(
    ({ fired }) => !!fired,
    () => true,
  );
}
