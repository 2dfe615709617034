import { endAsked } from '@/app/diagnostics';
import { askAhead, COUNTS_FOR } from '@/app/server/request';
import { sameSession } from '@/app/session';
import type { DateKey } from '@/domain/records';
import { now } from '@/platform/clock';
import { PATHS } from './account';

/**
 * Sends the requests early that every start makes: who is signed in, and what they ate on a day. In a
 * browser `index.html` has sent the same ones already. Their answers are taken if they aren't old, and
 * nobody else has signed in since.
 */
export function askFirstQuestions(date?: DateKey): void {
  const asked = window.__ZV_ASKED__;
  const isOld = asked && now().getTime() - asked.at > COUNTS_FOR;
  if (isOld || !sameSession(asked?.session)()) endAsked();
  askAhead(PATHS.status);
  askAhead(PATHS.me);
  if (date) askAhead(`/api/diary/${date}`);
  endAsked();
}
