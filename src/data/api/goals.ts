import type { AdaptiveTdee } from '@/domain/adaptive-tdee';
import { localDateStr } from '@/domain/dates';
import { now } from '@/platform/clock';
import { ZvApi } from './index';

/**
 * How much energy this person really burns a day, learnt from what they ate and weighed. A server
 * without accounts doesn't know which day it is for them.
 */
export const getAdaptiveTdee = () =>
  ZvApi.get<AdaptiveTdee>(`/api/goals/adaptive-tdee?date=${localDateStr(now())}`);
