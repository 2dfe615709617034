import { afterSync } from '@/app/news';
import { onAccountChange } from '@/app/session';
import { resetActivityState } from './activity';
import { followDigests } from './digests';
import { resetFastingState } from './fast-state';
import { resetHandover } from './handover';
import { resetDiaryState } from './load';
import { onDaySaved } from './saved';

/** A failing celebration must not make the saved entry look like an error. */
const celebrate = (work: (celebrations: typeof import('./celebrations')) => Promise<void>) =>
  void import('./celebrations')
    .then(work)
    .catch((error) => console.warn('[diary] goal check error:', error));

export function installDay(): void {
  onDaySaved((day) => celebrate(({ celebrateDay }) => celebrateDay(day)));
  // This runs even if nothing came, because some messages are due at midday.
  afterSync(() => celebrate(({ celebrateReadings }) => celebrateReadings()));
  followDigests();
  // The next person must not see the day of the one before.
  onAccountChange(resetDiaryState);
  onAccountChange(resetActivityState);
  onAccountChange(resetFastingState);
  onAccountChange(resetHandover);
}
