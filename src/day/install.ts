import { onAccountChange } from '@/app/session';
import type { DiaryDay } from '@/domain/records';
import { resetActivityState } from './activity';
import { followDigests } from './digests';
import { resetFastingState } from './fast-state';
import { resetHandover } from './handover';
import { resetDiaryState } from './load';
import { onDaySaved } from './saved';

/** Nobody's celebration may cost them their entry. */
const celebrate = (day: DiaryDay) =>
  void import('./celebrations')
    .then(({ celebrateDay }) => celebrateDay(day))
    .catch((error) => console.warn('[diary] goal check error:', error));

export function installDay(): void {
  onDaySaved(celebrate);
  followDigests();
  // Nothing of one person's day stays for the next.
  onAccountChange(resetDiaryState);
  onAccountChange(resetActivityState);
  onAccountChange(resetFastingState);
  onAccountChange(resetHandover);
}
