/*
 * Declares how notifications are delivered, which reminders are sent and which alerts and
 * summaries there are. The small conditions at the top answer questions about delivery from the
 * current facts and build on one another, and the rows below refer to them in `when`. The first
 * group sets up the ways of delivery; the other two appear once one of these is chosen. Within a
 * group, the details of a reminder follow its switch and are hidden while the switch is off.
 */
import { readyService } from '@/domain/push-services';
import { readsHealthData } from '@/platform/health-connect';
import { requestPermission } from '@/platform/notifications';
import type { Condition, Group } from '../section';

/**
 * One chosen way of delivery is enough, whether or not it works yet. With notifications on the
 * device off and `ntfy` chosen, this is true even if `readyService` finds nothing ready.
 */
const anywhere: Condition = ({ settings }) =>
  settings.notifLocalEnabled || settings.notifPushService !== 'none';
/**
 * Goes by the choice alone, so that the fields of a service can be filled in before it is ready.
 */
const hasService: Condition = ({ settings }) => settings.notifPushService !== 'none';
/**
 * Asks `readyService` instead of looking at the choice. `isTold` relies on this, because a service
 * that is merely chosen doesn't deliver anything.
 */
const isReady: Condition = ({ settings }) => !!readyService(settings);
/** Whether the server reminds the person. */
const isTold: Condition = (facts) => isReady(facts) && facts.way !== 'phone alone';
/**
 * The switch alone isn't enough: with `notifLocalEnabled` on and a refusal present, the device
 * still shows nothing.
 */
const canShow: Condition = ({ settings, refusal }) => settings.notifLocalEnabled && !refusal;
/**
 * Whether no reminder can be delivered: the server sends none, and this device shows none while the
 * app is closed.
 */
const isSilent: Condition = (facts) => !isTold(facts) && (facts.way === 'web' || !canShow(facts));
/** Without a server only the phone's own health data can bring something new to tell. */
const canMeasure: Condition = ({ way }) => way !== 'phone alone' || readsHealthData();
/**
 * Lateness matters only if this device has to show the reminders itself. As soon as the server
 * sends them, or the device can't show any, the row about late reminders disappears.
 */
const isLate: Condition = (facts) => facts.isLate && canShow(facts) && !isTold(facts);

/** Browsers need permission to show notifications, and ask for it only after a tap. */
const onturnon = () => void requestPermission().catch(() => {});

/**
 * Switches that start a kind of notification carry `onturnon`, so the question for permission
 * follows the tap. Rows that only refine a reminder, such as its time, do without it.
 */
export const notifications: readonly Group[] = [
  {
    title: 'settings_notifications.sections.delivery',
    rows: [
      { load: () => import('../custom-rows/PushServiceStatus.svelte'), names: [], when: isReady },
      { key: 'notifLocalEnabled', label: 'settings_notifications.push.device', onturnon },
      {
        // The refusal becomes the last part of the text key, so each of its values needs a text
        // under `refused`. The `!` relies on the condition below, which drops the row while there
        // is no refusal.
        note: ({ refusal }) => `settings_notifications.push.refused.${refusal!}`,
        when: ({ refusal }) => !!refusal,
      },
      {
        key: 'notifPushService',
        label: 'settings_notifications.push.push_service',
        options: {
          none: 'settings_notifications.push.option_none',
          apprise: 'settings_notifications.push.option_apprise',
          gotify: 'settings_notifications.push.option_gotify',
          ntfy: 'settings_notifications.push.option_ntfy',
        },
      },
      {
        // Shown for each service except `none`, unlike the status at the top of the group, which
        // waits for `isReady`.
        load: () => import('../custom-rows/PushServiceFields.svelte'),
        names: [],
        when: hasService,
      },
    ],
  },
  {
    title: 'settings_notifications.sections.scheduled_reminders',
    when: anywhere,
    rows: [
      {
        // Without a ready service, the `web` way always leads to the first text, even if the
        // device may show notifications, since `isSilent` doesn't ask `canShow` there. In the
        // other ways the second text appears when the device is switched off or has refused.
        note: ({ way }) =>
          way === 'web'
            ? 'settings_notifications.reminders.needs_phone_or_push'
            : 'settings_notifications.reminders.needs_device',
        when: isSilent,
      },
      {
        load: () => import('../custom-rows/LateReminders.svelte'),
        names: [],
        when: isLate,
      },
      { key: 'notifWaterReminders', label: 'settings_notifications.reminders.water', onturnon },
      {
        key: 'notifWaterInterval',
        label: 'settings_notifications.reminders.interval',
        options: {
          60: 'settings_notifications.reminders.interval_1h',
          90: 'settings_notifications.reminders.interval_1_5h',
          120: 'settings_notifications.reminders.interval_2h',
          180: 'settings_notifications.reminders.interval_3h',
        },
        // The values are minutes, so 90 stands for an hour and a half.
        when: ({ settings }) => settings.notifWaterReminders,
      },
      { key: 'notifMealReminders', label: 'settings_notifications.reminders.meal', onturnon },
      {
        load: () => import('../custom-rows/MealTimes.svelte'),
        names: [],
        when: ({ settings }) => settings.notifMealReminders,
      },
      { key: 'notifWeighIn', label: 'settings_notifications.reminders.weighin', onturnon },
      {
        key: 'notifWeighInTime',
        label: 'settings_notifications.reminders.weighin_time',
        time: true,
        when: ({ settings }) => settings.notifWeighIn,
      },
      { key: 'notifBedtime', label: 'settings_notifications.reminders.bedtime', onturnon },
      {
        key: 'notifBedtimeTime',
        label: 'settings_notifications.reminders.bedtime_time',
        time: true,
        when: ({ settings }) => settings.notifBedtime,
      },
      {
        key: 'notifBedtimeWindDown',
        label: 'settings_notifications.reminders.wind_down',
        when: ({ settings }) => settings.notifBedtime,
      },
      {
        key: 'notifBedtimeWindDownMin',
        label: 'settings_notifications.reminders.minutes_before',
        options: {
          15: 'settings_notifications.reminders.min_15',
          30: 'settings_notifications.reminders.min_30',
          45: 'settings_notifications.reminders.min_45',
          60: 'settings_notifications.reminders.min_60',
          90: 'settings_notifications.reminders.min_90',
        },
        // Both switches count. If bedtime is turned off while the wind-down stays on, the row of
        // the wind-down is hidden, and its minutes have to go with it.
        when: ({ settings }) => settings.notifBedtime && settings.notifBedtimeWindDown,
      },
      {
        key: 'notifBedtimeSmart',
        label: 'settings_notifications.reminders.smart_message',
        when: ({ settings }) => settings.notifBedtime,
      },
    ],
  },
  {
    title: 'settings_notifications.sections.alerts_summaries',
    when: anywhere,
    rows: [
      { key: 'notifGoalCelebrations', label: 'settings_notifications.alerts.goals', onturnon },
      {
        key: 'notifStepGoal',
        label: 'settings_notifications.alerts.steps',
        when: canMeasure,
        onturnon,
      },
      {
        key: 'notifWellnessAlerts',
        label: 'settings_notifications.alerts.wellness',
        when: canMeasure,
        onturnon,
      },
      {
        key: 'notifWorkoutSummary',
        label: 'settings_notifications.alerts.workouts',
        when: canMeasure,
        onturnon,
      },
      { key: 'notifWeeklySummary', label: 'settings_notifications.alerts.weekly', onturnon },
      {
        key: 'weeklySummaryDay',
        label: 'settings_notifications.alerts.delivery_day',
        options: {
          0: 'settings_notifications.alerts.day_sun',
          1: 'settings_notifications.alerts.day_mon',
          2: 'settings_notifications.alerts.day_tue',
          3: 'settings_notifications.alerts.day_wed',
          4: 'settings_notifications.alerts.day_thu',
          5: 'settings_notifications.alerts.day_fri',
          6: 'settings_notifications.alerts.day_sat',
        },
        // Days are numbered from Sunday as 0 to Saturday as 6, like `Date.getDay()`. JavaScript
        // lists such whole-number keys in ascending order, so writing Monday first wouldn't move
        // it to the front.
        when: ({ settings }) => settings.notifWeeklySummary,
      },
      {
        key: 'weeklySummaryTime',
        label: 'settings_notifications.alerts.delivery_time',
        time: true,
        when: ({ settings }) => settings.notifWeeklySummary,
      },
      {
        key: 'notifSyncFailures',
        label: 'settings_notifications.alerts.sync_failures',
        // Without a server there is no sync with it that could fail, so the row is left out for
        // `phone alone`.
        when: ({ way }) => way !== 'phone alone',
        onturnon,
      },
    ],
  },
];
