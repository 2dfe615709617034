import type { AdaptiveTdee } from '@/domain/adaptive-tdee';
import { ZvApi } from './index';

/** How much energy this person really burns a day, learnt from what they ate and weighed. */
export const getAdaptiveTdee = () => ZvApi.get<AdaptiveTdee>('/api/goals/adaptive-tdee');
