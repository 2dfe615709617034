/**
 * Defines the wellness tabs in display order; the first available one is used when the chosen tab
 * is missing.
 */
export type WellnessTab = 'activity' | 'sleep' | 'heart' | 'body';

export const WELLNESS_TABS = [
  { id: 'activity', icon: 'directions_walk' },
  { id: 'sleep', icon: 'bed' },
  { id: 'heart', icon: 'favorite' },
  { id: 'body', icon: 'monitor_weight' },
] as const satisfies readonly { id: WellnessTab; icon: string }[];
