import { navigateTo } from '@/app/navigation';
import { readScroll } from '@/components/ui/scroll';
import { handOver } from '@/day';
import type { DateKey } from '@/domain/records';

/** To the foods screen, which comes back here. What is picked there takes the place of an entry. */
export function addFood(meal: number, date: DateKey, replaces?: string) {
  handOver({ diaryScrollY: readScroll() });
  const entry = replaces ? `&replaces=${encodeURIComponent(replaces)}` : '';
  void navigateTo(`/foods?pick=1&meal=${meal}&date=${date}${entry}`);
}
