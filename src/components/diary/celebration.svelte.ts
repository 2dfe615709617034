import { settings } from '@/app/settings';
import { motionTime } from '@/components/ui/motion';
import type { DateKey } from '@/domain/records';

const LASTS = 1200;

interface Progress {
  date: DateKey;
  value: number;
  percent: number;
}

/**
 * A bar that pulses when it is filled. Only what is added to the same day is a reason: no other day,
 * and no other goal. `read` returns null while the day loads.
 */
export class Celebration {
  isOn = $state(false);

  constructor(read: () => Progress | null) {
    let last: Progress = { date: '', value: 0, percent: 0 };
    $effect(() => {
      const now = read();
      if (!now) return;
      const before = last;
      last = now;
      const isFilled = before.percent < 100 && now.percent >= 100;
      if (!isFilled || now.date !== before.date || now.value <= before.value) return;
      if (!settings.goalCelebrations.get() || !motionTime(1)) return;
      this.isOn = true;
      setTimeout(() => (this.isOn = false), LASTS);
    });
  }
}
