import type { RowId } from '@/domain/ids';
import type { Fast } from '@/domain/records';
import { ZvApi } from './index';

/** The fast that runs, or null. */
export const getActiveFast = () => ZvApi.get<Fast | null>('/api/fasts/active');
/** The latest first, also the one that runs. */
export const getFasts = (limit: number) => ZvApi.get<Fast[]>(`/api/fasts?limit=${limit}`);
/** Refused while another one runs. */
export const startFast = (goal_hours: number) =>
  ZvApi.post<Fast>('/api/fasts/start', { goal_hours });
export const endFast = (id: RowId) => ZvApi.post<Fast | null>(`/api/fasts/${id}/end`, {});
export const changeFast = (id: RowId, changes: Pick<Fast, 'start_at'>) =>
  ZvApi.patch<Fast | null>(`/api/fasts/${id}`, changes);
export const deleteFast = (id: RowId) => ZvApi.del(`/api/fasts/${id}`);
