import type { ActivityPolicy, ActivitySum } from './records';

const kcal = (sum: number) => Math.max(0, Math.round(sum));

/**
 * Adds up the energy that exercise burned on a day. If a wearable measured it and the person logged
 * it too, the setting `policy` decides which counts.
 */
export function activitySum(
  entries: number,
  activeCalories: number,
  policy: ActivityPolicy,
): ActivitySum {
  const manual = kcal(entries);
  const wearable = kcal(activeCalories);
  const both = { wearable_wins: wearable, manual_wins: manual, additive: manual + wearable };
  const effective = manual && wearable ? (both[policy] ?? wearable) : manual || wearable;
  return { manual, wearable, effective, policy };
}
