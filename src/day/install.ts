import { onAccountChange } from '@/app/session';
import { resetActivityState } from './activity';
import { resetHandover } from './handover';
import { resetDiaryState } from './load';

/** Nothing of one person's day stays for the next. */
export function installDay(): void {
  onAccountChange(resetDiaryState);
  onAccountChange(resetActivityState);
  onAccountChange(resetHandover);
}
