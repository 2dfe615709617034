import { request } from '@/app/server/request';
import { ZvApi } from './index';

/** Deletes everything that somebody has logged, but not their settings. */
export const eraseData = () => ZvApi.del('/api/data');

/** Deletes the account's settings on the server. */
export const eraseSettings = () => request('DELETE', '/api/settings');
