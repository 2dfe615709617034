import { askAhead } from '@/app/server/request';
import type { DateKey } from '@/domain/records';
import { PATHS } from './account';

/** Sends the requests early that every start makes: who is signed in, and what they ate on a day. */
export function askFirstQuestions(date?: DateKey): void {
  askAhead(PATHS.status);
  askAhead(PATHS.me);
  if (date) askAhead(`/api/diary/${date}`);
}
