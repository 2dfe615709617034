import type { DayReadings } from './figures';

/** The stages of a night, in the order shown. */
const SLEEP_STAGES = [
  { label: 'wellness_page.stages.deep', key: 'sleep_deep_min' },
  { label: 'wellness_page.stages.rem', key: 'sleep_rem_min' },
  { label: 'wellness_page.stages.light', key: 'sleep_light_min' },
  { label: 'wellness_metrics.sleep_wake_min', key: 'sleep_wake_min' },
] as const;

/** Returns the minutes of each stage, and its percentage of the night including time awake. */
export function stageShares(day: DayReadings) {
  const minutesOf = (key: string) => day[key] ?? 0;
  const total = SLEEP_STAGES.reduce((sum, { key }) => sum + minutesOf(key), 0);
  return SLEEP_STAGES.map((stage) => {
    const minutes = minutesOf(stage.key);
    return { ...stage, minutes, share: total ? (minutes / total) * 100 : 0 };
  });
}
