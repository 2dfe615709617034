import { settings } from '@/app/settings';

/** Loads the code for fasts only for people who use them. */
export function followFasts(): void {
  let isFollowing = false;
  settings.fastingEnabled.subscribe((on) => {
    if (!on || isFollowing) return;
    isFollowing = true;
    import('@/day/fast-goal').then(
      (goal) => goal.followFasts(),
      () => (isFollowing = false),
    );
  });
}
