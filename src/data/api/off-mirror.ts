import type { OffMirrorStatus } from '@/domain/off-mirror-status';
import { ZvApi } from './index';

/* Some servers keep a copy of Open Food Facts of their own, which the code calls their mirror. */

export const getOffMirrorStatus = () => ZvApi.get<OffMirrorStatus>('/api/off-local/status');
export const refreshOffMirror = () => ZvApi.post('/api/off-local/refresh', {});
export const setMirrorSchedule = (interval: string) =>
  ZvApi.put('/api/off-local/schedule', { interval });
