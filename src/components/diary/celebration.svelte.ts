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
 * Makes a bar pulse when its goal is reached by something that was added, and not because another
 * day or another goal is shown. `read` returns null while the day loads.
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
