import { request } from '@/app/server/request';

/** Asks whether the server works. Rejects while it can't be reached. */
export const askHealth = () => request('GET', '/api/health');
