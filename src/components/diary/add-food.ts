import { navigateTo } from '@/app/navigation';
import { readScroll } from '@/components/ui/scroll';
import { passToNextScreen } from '@/day';
import type { DateKey } from '@/domain/records';

/**
 * Opens the foods screen, which leads back to the diary. If `replaces` is given, what is picked
 * there replaces that entry.
 */
export function addFood(meal: number, date: DateKey, replaces?: string) {
  passToNextScreen({ diaryScrollY: readScroll() });
  const entry = replaces ? `&replaces=${encodeURIComponent(replaces)}` : '';
  void navigateTo(`/foods?pick=1&meal=${meal}&date=${date}${entry}`);
}
