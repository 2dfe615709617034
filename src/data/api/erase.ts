import { request } from '@/app/server/request';
import { ZvApi } from './index';

/** All that somebody has logged, and nothing of how they like it. */
export const eraseData = () => ZvApi.del('/api/data');

/** The account's settings on the server. */
export const eraseSettings = () => request('DELETE', '/api/settings');
