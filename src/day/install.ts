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
  // At midday it is time for some even if nothing came.
  afterSync(() => celebrate(({ celebrateReadings }) => celebrateReadings()));
  followDigests();
  // The next person must see nothing of the last one's day.
  onAccountChange(resetDiaryState);
  onAccountChange(resetActivityState);
  onAccountChange(resetFastingState);
  onAccountChange(resetHandover);
}
