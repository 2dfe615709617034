/*
 * Looks for something unusual in today's readings, compared with the last 30 days, and for
 * workouts not yet reported, and shows each find as a notification. The two halves have a setting
 * each and share the checks at the top. `seen` only saves work when nothing changed; what prevents
 * repeated messages is the claim made through `isFirstToTell` before each one.
 */
import { get } from 'svelte/store';
import { notify } from '@/app/notices';
import { reminderSettings } from '@/app/settings/reminding';
import { ZvApi } from '@/data/api';
import { dbGetFinalReadings } from '@/db';
import { addDays, localDateStr } from '@/domain/dates';
import { BODY_ALERT, bodyAlert, workoutClaim, workoutMessage } from '@/domain/reminders/news';
import { allTexts } from '@/i18n';
import { deviceVoice } from '@/i18n/voice';
import { now } from '@/platform/clock';
import { canShowNotifications } from '@/platform/notifications';
import { isFirstToTell } from '../first-to-tell';
import { serverReminds } from './server-reminds';

/** Today's measurements at the time of the last check. */
let seen = '';

/** Tells the person about unusual measurements and new workouts. Call it after each sync. */
export async function tellMeasured(): Promise<void> {
  const wishes = get(reminderSettings);
  const { notifLocalEnabled, notifWellnessAlerts, notifWorkoutSummary } = wishes;
  if (!notifLocalEnabled || !(notifWellnessAlerts || notifWorkoutSummary)) return;
  // Only a device that can show the message may claim it.
  if ((await serverReminds(wishes)) || !(await canShowNotifications())) return;
  await allTexts();
  const today = localDateStr(now());

  const latest = JSON.stringify(await dbGetFinalReadings(today, today));
  if (notifWellnessAlerts && latest !== seen) {
    const readings = await dbGetFinalReadings(addDays(today, -30), today);
    const alert = bodyAlert(readings, today, wishes, deviceVoice);
    if (alert && (await isFirstToTell(BODY_ALERT)))
      await notify('notifWellnessAlerts', alert.title, alert.body, { isOnlyHere: true });
    // Set last, so that the next call checks the same readings again if a step above throws.
    seen = latest;
  }
  if (!notifWorkoutSummary) return;
  // Yesterday is included because a workout from late evening may arrive only after midnight.
  for (const date of [addDays(today, -1), today])
    for (const workout of await ZvApi.getWorkouts(date)) {
      if (!(await isFirstToTell(workoutClaim(workout), { date }))) continue;
      const { title, body } = workoutMessage(workout, wishes, deviceVoice);
      await notify('notifWorkoutSummary', title, body, { isOnlyHere: true });
    }
}
