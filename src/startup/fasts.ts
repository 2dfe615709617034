import { settings } from '@/app/settings';

/** Whoever doesn't fast never loads what follows their fasts. */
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
