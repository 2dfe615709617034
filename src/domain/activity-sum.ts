import type { ActivityPolicy, ActivitySum } from './records';

const kcal = (sum: number) => Math.max(0, Math.round(sum));

/** Which burn of a day counts when both the user's entries and a wearable speak of it. */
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
