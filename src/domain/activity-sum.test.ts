/*
 * Checks which energy counts if both sources, one or neither have some. The -20 is raised to 0
 * before anything is added.
 */
import { expect, test } from 'vitest';
import { activitySum } from './activity-sum';

test.each([
  [300, 450, 'wearable_wins', 450],
  [300, 450, 'manual_wins', 300],
  [300, 450, 'additive', 750],
  [300, 0, 'wearable_wins', 300],
  [0, 450, 'manual_wins', 450],
  [-20, 0, 'additive', 0],
] as const)('%i kcal by hand and %i by a wearable: %s', (entries, active, policy, effective) => {
  expect(activitySum(entries, active, policy).effective).toBe(effective);
});
