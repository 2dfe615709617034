import { request } from '@/app/server/request';

/** Rejects while there is no server to be reached. */
export const askHealth = () => request('GET', '/api/health');
