import { on } from 'svelte/events';
import { onAccountChange } from '@/app/session';
import { resetActivityState } from './activity';
import { followDigests } from './digests';
import { resetFastingState } from './fast-state';
import { resetHandover } from './handover';
import { resetDiaryState } from './load';
import { onDaySaved } from './saved';

/** Nobody's celebration may cost them their entry. */
const celebrate = (work: (celebrations: typeof import('./celebrations')) => Promise<void>) =>
  void import('./celebrations')
    .then(work)
    .catch((error) => console.warn('[diary] goal check error:', error));

export function installDay(): void {
  onDaySaved((day) => celebrate(({ celebrateDay }) => celebrateDay(day)));
  on(window, 'zv:sync-complete', () => celebrate(({ celebrateReadings }) => celebrateReadings()));
  followDigests();
  // Nothing of one person's day stays for the next.
  onAccountChange(resetDiaryState);
  onAccountChange(resetActivityState);
  onAccountChange(resetFastingState);
  onAccountChange(resetHandover);
}
