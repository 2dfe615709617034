import { getServerUrl, isNative } from '@/app/runtime';
import { ZvApi } from './index';

/**
 * Whether this device may celebrate: of a person's devices only the first one does. A phone alone has
 * nobody to ask, and who can't reach the server still celebrates once.
 */
export async function claimCelebration(key: string): Promise<boolean> {
  if (isNative && !getServerUrl()) return true;
  return ZvApi.post<{ fired?: boolean }>('/api/settings/claim-celebration', { key }).then(
    ({ fired }) => !!fired,
    () => true,
  );
}
