import type { RowId } from '@/domain/ids';
import type { Fast } from '@/domain/records';
import { ZvApi } from './index';

/** Returns the running fast, or null. */
export const getActiveFast = () => ZvApi.get<Fast | null>('/api/fasts/active');
/** Returns the latest fasts first, including the running one. */
export const getFasts = (limit: number) => ZvApi.get<Fast[]>(`/api/fasts?limit=${limit}`);
/** Refused while another fast is running. */
export const startFast = (goal_hours: number) =>
  ZvApi.post<Fast>('/api/fasts/start', { goal_hours });
export const endFast = (id: RowId) => ZvApi.post<Fast | null>(`/api/fasts/${id}/end`, {});
export const changeFast = (id: RowId, changes: Pick<Fast, 'start_at'>) =>
  ZvApi.patch<Fast | null>(`/api/fasts/${id}`, changes);
export const deleteFast = (id: RowId) => ZvApi.del(`/api/fasts/${id}`);
