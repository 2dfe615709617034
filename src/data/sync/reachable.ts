import { request } from '@/app/server/request';

/** Whether the server answers. */
export const checkOnline = (_force = false, _showBanner = false): Promise<boolean> =>
  request('GET', '/api/health', { timeout: 3000 }).then(
    () => true,
    () => false,
  );
