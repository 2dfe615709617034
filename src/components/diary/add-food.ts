import { navigateTo } from '@/app/navigation';
import { readScroll } from '@/components/ui/scroll';
import { handOver } from '@/day';
import type { DateKey } from '@/domain/records';

/** To the foods screen, which comes back here. */
export function addFood(meal: number, date: DateKey) {
  handOver({ diaryScrollY: readScroll() });
  void navigateTo(`/foods?pick=1&meal=${meal}&date=${date}`);
}
