import type { OffMirrorStatus } from '@/domain/mirror-status';
import { ZvApi } from './index';

/* The server's own copy of Open Food Facts, where it has one. */

export const getMirrorStatus = () => ZvApi.get<OffMirrorStatus>('/api/off-local/status');
export const refreshMirror = () => ZvApi.post('/api/off-local/refresh', {});
export const setMirrorSchedule = (interval: string) =>
  ZvApi.put('/api/off-local/schedule', { interval });
