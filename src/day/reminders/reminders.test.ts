/*
 * Runs the reminders against a simulated phone, in some tests with a real server and a laptop on
 * the same account, and checks which notifications are pending or shown. Most expectations are
 * counts, which follow from the planning window: it starts an hour before the current time and
 * spans 14 days, so a daily reminder appears 14 times. `follow` starts the app's own listeners,
 * and the tests then change settings, clock, diary or network and wait for the new plan.
 */
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { MINUTE } from '@/domain/lengths-of-time';
import { startPhone } from '../../../dev/phone/in-process';
import type { Phone } from '../../../dev/phone/phone';
import { startSignedIn } from '../../../dev/phone/signed-in';
import { openWindowOn } from '../../../dev/phone/window';
import { serve } from '../../../tests/support/serve';

/**
 * Only `Date` is faked. Timers stay real, so the planner's pause and `vi.waitFor` still run. A
 * time without a zone is read as local time.
 */
const clock = (time: string) => vi.useFakeTimers({ toFake: ['Date'], now: new Date(time) });
// Also undoes the time zone that a test may have set through `TZ`.
afterEach(() => void vi.useRealTimers().unstubAllEnvs());

const titles = (notifications: { title: string }[]) => notifications.map(({ title }) => title);

/**
 * Call this after the phone and its window are set up: the app's modules are imported here and not
 * at the top, because they run their setup code when they are first loaded.
 */
async function follow(phone: Phone) {
  const { followChanges } = await import('@/app/settings/stores');
  followChanges();
  const { settings } = await import('@/app/settings');
  const { currentUser, LOCAL_USER } = await import('@/app/session');
  const { followReminders } = await import('.');
  await followReminders();
  // Polls, because planning starts only after a pause. It passes at once if the count is already
  // right, so it can't prove by itself that a change had no effect.
  const planned = (count: number) =>
    vi.waitFor(() => expect(phone.notifications.pending).toHaveLength(count));
  return { settings, currentUser, LOCAL_USER, planned };
}

test('a phone without a server reminds of breakfast, unless it is logged', async () => {
  clock('2026-03-04T20:00');
  const { phone } = startPhone();
  openWindowOn(phone);
  localStorage.setItem('zv:nativeMode', 'local');
  const { settings, currentUser, LOCAL_USER, planned } = await follow(phone);
  settings.notifMealReminders.set(true);
  settings.mealNames.set(['Breakfast', 'Lunch']);
  currentUser.set(LOCAL_USER);
  // Two meals on 14 days: the window runs from 19:00 on 4 March to 19:00 on 18 March, which leaves
  // out both meals of the 4th and includes both of the 18th.
  await planned(28);
  expect(phone.notifications.pending[0]).toMatchObject({ isExactNotification: false });
  // The reminders themselves stay the same here. Only the new permission, noticed on resuming,
  // makes the phone schedule them again.
  phone.notifications.exactAlarms = 'granted';
  phone.app.resume();
  await vi.waitFor(() =>
    expect(phone.notifications.pending[0]).toMatchObject({ isExactNotification: true }),
  );
  const breakfast = '🍽️ Breakfast: what did you have?';
  expect(titles(phone.notifications.ringUntil(new Date('2026-03-05T09:00')))).toEqual([breakfast]);

  phone.notifications.ringUntil(new Date('2026-03-06T07:30'));
  clock('2026-03-06T07:30');
  const { addQuickCalories } = await import('@/day');
  await addQuickCalories({ kcal: 300, meal: 0, date: '2026-03-06' });
  // The plan reaches two days further, and today has one meal left.
  await planned(27);
  const morning = phone.notifications.ringUntil(new Date('2026-03-06T11:00'));
  expect(titles(morning)).toEqual([]);
  expect(phone.notifications.ringUntil(new Date('2026-03-06T13:00'))).toMatchObject([
    { title: '🍽️ Lunch: what did you have?', body: expect.stringContaining('1,700 kcal') },
  ]);
});

test('a phone that travels west reminds of lunch once, and of a meal that was moved to later', async () => {
  vi.stubEnv('TZ', 'Europe/Berlin');
  clock('2026-03-04T11:30');
  const { phone } = startPhone();
  openWindowOn(phone);
  localStorage.setItem('zv:nativeMode', 'local');
  const { settings, currentUser, LOCAL_USER, planned } = await follow(phone);
  settings.notifMealReminders.set(true);
  settings.mealNames.set(['Breakfast', 'Lunch', 'Dinner']);
  currentUser.set(LOCAL_USER);
  await planned(3 * 14);
  // Lunch rings in Berlin. The phone then moves to London, where 11:06 is one minute after 12:05
  // in Berlin, so noon lies ahead a second time.
  expect(phone.notifications.ringUntil(new Date('2026-03-04T12:05'))).toHaveLength(1);

  vi.stubEnv('TZ', 'Europe/London');
  clock('2026-03-04T11:06');
  settings.notifMealTimes.set(['08:00', '12:00', '18:30']);
  // The lunch that already rang is left out of the 42.
  await planned(3 * 14 - 1);
  // At a new time, today's lunch counts as a reminder of its own and is planned again.
  settings.notifMealTimes.set(['08:00', '12:05', '18:30']);
  await planned(3 * 14);
});

test('reminders come from the server or the phone, never from both, and stop after signing out', async () => {
  clock('2026-03-04T20:00');
  const { laptop, phone, fullSync, faults } = await startSignedIn();
  const { settings, currentUser, planned } = await follow(phone);
  const { followSettings } = await import('@/data/account');
  followSettings();
  const { user } = await laptop.get('/auth/me');
  currentUser.set(user);
  settings.notifWeighIn.set(true);
  await planned(14);

  settings.ntfyTopic.set('ann');
  settings.notifPushService.set('ntfy');
  await planned(0);
  // Read through the laptop, this shows that the choice made on the phone has reached the server.
  expect(await laptop.get('/settings')).toMatchObject({ notifPushService: 'ntfy' });
  settings.notifPushService.set('none');
  await planned(14);

  // The server can't remind yet, because it doesn't know the new setting.
  const heal = faults.answer('* /api/*', 503, {});
  settings.notifPushService.set('ntfy');
  // Waits longer than the planner's pause of 500 ms. Otherwise the next check could pass on the
  // old 14 before anything was planned anew.
  await new Promise((resolve) => setTimeout(resolve, 1500));
  await planned(14);
  heal();
  await fullSync(true, true);
  await planned(0);

  // This push service refuses everything, so the phone reminds until that is mended.
  const nowhere = { ntfyUrl: 'http://127.0.0.1:1' };
  settings.ntfyUrl.set(nowhere.ntfyUrl);
  await fullSync(true, true);
  const message = { service: 'ntfy', title: 'Zelvora', message: 'Lunch', priority: 5 };
  await expect(laptop.post('/settings/push-test', message)).rejects.toThrow('502');
  await fullSync(true, true);
  await planned(14);
  // A new topic is enough to hand the reminders back to the server, although the address stays the
  // same.
  settings.ntfyTopic.set('anna');
  await fullSync(true, true);
  await fullSync(true, true);
  await planned(0);

  // For some seconds the choice made here counts more than the laptop's.
  const passed = performance.now.bind(performance);
  // `clock` doesn't fake `performance.now`, so it is moved on here separately. The real function
  // was bound before, because calling the mocked one from inside would never end.
  const later = vi.spyOn(performance, 'now').mockImplementation(() => passed() + MINUTE);
  await laptop.put('/settings', { key: 'notifPushService', value: 'none' });
  await fullSync(true, true);
  later.mockRestore();
  await planned(14);
  // A weight for 5 March makes that day's weigh-in reminder needless, which leaves 13.
  await laptop.put('/diary/2026-03-05', { body_stats: { weight: 70, weight_unit: 'kg' } });
  await fullSync(true, true);
  await planned(13);
  currentUser.set(null);
  await planned(0);
});

test('a phone without a push service says once that a watch was disconnected', async () => {
  clock('2026-03-04T20:00');
  const { phone, laptop, faults } = await startSignedIn();
  const { settings, currentUser } = await follow(phone);
  currentUser.set((await laptop.get('/auth/me')).user);
  settings.notifSyncFailures.set(true);
  settings.fitbitEnabled.set(true);
  const { tellLostLinks } = await import('./lost-links');
  const shown = () => titles(phone.notifications.shown);
  const status = { connected: false, trouble: 'google_ended' };
  faults.answer('GET /api/wellness/google-health/status', 200, status);
  // The times are more than an hour apart, so each call gets past the hourly limit and asks again.
  // That only one message is shown is due to the stored trouble.
  for (const time of ['20:00', '22:00', '23:30']) {
    clock(`2026-03-04T${time}`);
    await tellLostLinks();
    expect(shown()).toEqual(['Fitbit is disconnected']);
  }
});

test('while a server without accounts can’t be reached, the app remembers whether that server sends reminders', async () => {
  const server = await serve();
  onTestFinished(server.stop);
  const device = startPhone();
  async function remindsWith(notifPushService: 'ntfy' | 'none') {
    // Each question comes after a restart, so a remembered answer has to come from what the device
    // stored.
    device.restart();
    openWindowOn(device.phone);
    const { usualSettings } = await import('@/app/settings/usual');
    const { serverReminds } = await import('./server-reminds');
    return serverReminds({ ...usualSettings, ntfyTopic: 'food', notifPushService });
  }
  localStorage.setItem('zv:nativeMode', 'server');
  localStorage.setItem('zv:serverUrl', server.anybody.url);
  const cut = () => server.faults.answer('* /api/*', 503, {});
  let heal = cut();
  // Nothing is known about this server yet, so the phone has to remind.
  expect(await remindsWith('ntfy')).toBe(false);
  heal();
  expect(await remindsWith('ntfy')).toBe(true);
  heal = cut();
  expect(await remindsWith('ntfy')).toBe(true);
  expect(await remindsWith('none')).toBe(false);
  // The push service had refused the server's last message.
  await (await import('@/data/sync/push-refused')).notePushRefused(true);
  expect(await remindsWith('ntfy')).toBe(false);
});

test('a phone reports a workout once, also after midnight, and warns once a day', async () => {
  clock('2026-03-04T23:40');
  const { phone } = startPhone();
  openWindowOn(phone);
  localStorage.setItem('zv:nativeMode', 'local');
  const { settings, currentUser, LOCAL_USER } = await follow(phone);
  settings.notifWorkoutSummary.set(true);
  settings.notifWellnessAlerts.set(true);
  currentUser.set(LOCAL_USER);
  const { dbSaveMeasured } = await import('@/db');
  const { tellNews } = await import('@/app/news');
  const { tellMeasured } = await import('./measured');
  const measure = (date: string, resting_hr: number, names: string[] = []) =>
    dbSaveMeasured(
      date,
      { resting_hr },
      names.map((activity_name) => {
        return { source: 'health_connect', source_id: activity_name, date, activity_name };
      }),
    );
  // Ten days at 50 are the usual level. They lie within the 30 days before 4 March, which begin on
  // 2 February.
  for (let day = 10; day < 20; day++) await measure(`2026-02-${day}`, 50);
  // Yoga is two days old and must not be reported, since only yesterday and today are searched.
  await measure('2026-03-02', 50, ['Yoga']);
  await measure('2026-03-04', 55, ['Running']);
  const shown = () => titles(phone.notifications.shown);
  // Goes through the listener that `follow` installed, whereas the later calls run `tellMeasured`
  // directly and can be awaited.
  tellNews('zv:sync-complete');
  const both = ['💛 Be good to yourself today', '🏅 Running'];
  await vi.waitFor(() => expect(shown().sort()).toEqual([...both].sort()));

  // The changed value makes the readings be judged again, but today's warning has already been
  // given.
  await measure('2026-03-04', 60);
  await tellMeasured();
  // Running is now yesterday's workout, so it is found again and must be skipped.
  clock('2026-03-05T00:20');
  await tellMeasured();
  expect(shown()).toHaveLength(2);
  // The new date allows a new warning, which is the third message.
  await measure('2026-03-05', 56);
  await tellMeasured();
  expect(shown()).toHaveLength(3);
});
