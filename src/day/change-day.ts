import { accountGeneration } from '@/app/session';
import type { DateKey, DiaryDay } from '@/domain/records';
import { translate } from '@/i18n';
import { isNative } from '@/platform/native';
import { changeInBrowser } from './change-in-browser';
import { changeOnPhone } from './change-on-phone';
import type { DayEdit } from './state';

/**
 * Changes a day. All writes go through here. The edit waits for others of the same date, runs on
 * the day as it was just read, and the result is saved and shown. It is shown as soon as no reload
 * can lose it, and undone if it fails. So `edit` may run several times: create new ids before you
 * call this. If `edit` returns the same day, nothing is saved. All that it changes gets the time of
 * this call. Callers that have waited for something before pass the `account` from before that.
 */
export async function changeDay(
  date: DateKey,
  edit: DayEdit,
  account = accountGeneration(),
): Promise<DiaryDay> {
  const isSignedIn = () => accountGeneration() === account;
  const check = () => {
    if (!isSignedIn()) throw new Error(translate('errors.account_changed'));
  };
  check();
  return (isNative ? changeOnPhone : changeInBrowser)({ date, edit, isSignedIn, check });
}
