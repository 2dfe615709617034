/*
 * Runs the sync of a phone whose health data comes from a made-up person, and compares what is
 * stored on the phone and the server with that person's days. The tests move the date to make a
 * day unfinished or past, and hold back answers or permissions to see what a sync does without
 * them. A shared helper opens a signed-in phone late in the evening, with all permissions granted
 * and the source switched on, but reads nothing itself.
 */
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { addDays, noonOf } from '@/domain/dates';
import { MINUTE } from '@/domain/lengths-of-time';
import { FIRST_ACCOUNT, livedDay } from '../../../dev/made-up/person';
import { startSignedIn } from '../../../dev/phone/signed-in';

// DATE is a Wednesday with a weighing, after a run on the evening before.
const DATE = '2026-03-11';
const BEFORE = addDays(DATE, -1);
const day = livedDay(FIRST_ACCOUNT, DATE);
/**
 * The total of a finished day. A reading taken before midnight can be lower.
 */
const stepsOf = (date: string) =>
  livedDay(FIRST_ACCOUNT, date).hours.reduce((sum, { steps }) => sum + steps, 0);

/**
 * Fakes nothing but `Date`, so real timers go on and the waits below still end. Another call moves
 * the phone to a new time.
 */
const at = (date: string, hour: number, minute = 0) =>
  vi.useFakeTimers({ toFake: ['Date'], now: noonOf(date).setHours(hour, minute) });
afterEach(() => void vi.useRealTimers());

async function open() {
  at(DATE, 22);
  const opened = await startSignedIn();
  const { healthConnect } = opened.phone;
  const { RECORD_TYPES } = await import('@/data/sources/health-connect/record-types');
  const types = Object.keys(RECORD_TYPES);
  healthConnect.grant(...types);
  const { settings } = await import('@/app/settings');
  settings.healthConnectEnabled.set(true);
  // A day without any values gives an empty object, so a test can compare it with `{}`.
  const valuesOf = async (date: string) => (await opened.db.dbGetWellnessByDate(date))[date] ?? {};
  return { ...opened, healthConnect, types, valuesOf };
}

test('a day’s health data is read completely, in both formats, and sent once', async () => {
  const { healthConnect, fullSync, asked, valuesOf, db, laptop, syncHealthConnect } = await open();
  await fullSync();
  const values = await valuesOf(DATE);
  expect(values).toMatchObject({
    weight_kg: day.weighing!.kg,
    resting_hr: day.body.restingHeartRate,
    sleep_duration_min: day.night.at(-1)!.to - day.night[0]!.from,
  });
  // On a first read no earlier day is noted, so reading begins with yesterday. That is why the run
  // of the evening before is there as well.
  const { workout } = livedDay(FIRST_ACCOUNT, BEFORE);
  expect(await db.dbGetWorkouts(BEFORE, DATE)).toMatchObject([{ calories: workout!.kcal }]);
  await fullSync(true);
  const pushes = asked('/api/sync/push').length;
  const { onNews } = await import('@/app/news');
  const heard = vi.fn();
  onTestFinished(onNews(heard));
  // Bound before the spy is set. Otherwise the replacement would call itself without end.
  const passed = performance.now.bind(performance);
  for (let run = 1; run <= 3; run++) {
    // Moves the time on by a minute per run, which is more than the 45 seconds for which health
    // data is left alone. So the data is due again in all three runs, and still nothing may be
    // pushed or announced.
    vi.spyOn(performance, 'now').mockImplementation(() => passed() + run * MINUTE);
    await fullSync(true);
  }
  vi.mocked(performance.now).mockRestore();
  expect(asked('/api/sync/push')).toHaveLength(pushes);
  expect(heard).not.toHaveBeenCalled();
  const there = await laptop.get(`/wellness/fitbit/data?date=${DATE}`);
  expect(there[DATE]).toEqual(values);

  // The phone now answers in the other format, and the same day must give exactly the same values.
  healthConnect.speaksInTexts = true;
  expect(await syncHealthConnect(DATE)).toEqual(values);
});

test('with "Manual only" a sync leaves the health data alone', async () => {
  const { fullSync, valuesOf } = await open();
  const { settings } = await import('@/app/settings');
  settings.healthConnectSyncMode.set('manual');
  await fullSync();
  expect(await valuesOf(DATE)).toEqual({});
  settings.healthConnectSyncMode.set('scheduled');
  await fullSync();
  expect(await valuesOf(DATE)).toHaveProperty('steps');
});

test('after some days without the app, the last day is completed and no day is missing', async () => {
  const { fullSync, valuesOf } = await open();
  await fullSync();
  // It is 22:00, so the steps of the last two hours are still missing.
  expect((await valuesOf(DATE)).steps).toBeLessThan(stepsOf(DATE));
  const [next, today] = [addDays(DATE, 1), addDays(DATE, 2)];
  // The last read was noted for March 11, and now it is the morning of March 13. The sync has to
  // read the 11th again, then the 12th and the 13th.
  at(today, 9);
  await fullSync();
  expect((await valuesOf(DATE)).steps).toBe(stepsOf(DATE));
  expect((await valuesOf(next)).steps).toBe(stepsOf(next));
  expect((await valuesOf(today)).steps).toBeLessThan(stepsOf(today));
});

test('health data that arrives after signing out is dropped, and delays nothing', async () => {
  const { healthConnect, syncHealthConnect, stopSync, valuesOf } = await open();
  let answer = (_?: unknown) => {};
  // Holds back the health data until `answer` is called.
  healthConnect.ready = new Promise((resolve) => (answer = resolve));
  const reading = syncHealthConnect(DATE);
  // The expectation is attached before the work is stopped, so the rejection already has a handler
  // when it comes.
  const failure = expect(reading).rejects.toThrow("isn't responding");
  await new Promise((resolve) => setTimeout(resolve, 50));
  // This has to resolve although the health data still hasn't answered.
  await stopSync();
  await failure;
  // The answer comes after the end of its task, and the pause below gives it time to do harm.
  // Nothing of it may be stored.
  answer();
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(await valuesOf(DATE)).toEqual({});
});

test('types that may not be read are left out, and without any permission the sync still works', async () => {
  const { healthConnect, types, fullSync, valuesOf, syncHealthConnect } = await open();
  healthConnect.methods.revokePermissions();
  // A reading that was asked for reports the missing permission. The sync below logs the same
  // failure and goes on, so it still succeeds.
  await expect(syncHealthConnect(DATE)).rejects.toThrow('no permission');
  expect(await fullSync()).toEqual({ ok: true });
  healthConnect.grant(...types.filter((type) => type !== 'Steps'));
  await fullSync();
  const values = await valuesOf(DATE);
  expect(values.distance_km).toBeGreaterThan(1);
  expect(values).not.toHaveProperty('steps');
});

test('a day gets a score once its heart data is known, from any source', async () => {
  const { db, laptop, fullSync, valuesOf } = await open();
  // Three days in a row, up to today, from a source other than the phone's own.
  const beats = [DATE, BEFORE, addDays(DATE, -2)].map((date) => ({
    date,
    source: 'garmin',
    metric_type: 'hrv_daily_rmssd',
    value: 50,
  }));
  await laptop.post('/sync/push', { wellness: beats });
  await fullSync();
  // The first sync leaves the day without a score, and the second one adds it.
  expect(await valuesOf(DATE)).not.toHaveProperty('readiness_score');
  await fullSync();
  const { readiness_score, resilience_category } = await valuesOf(DATE);
  expect(readiness_score).toBeGreaterThan(50);
  expect(resilience_category).toBeGreaterThan(0);
  // The score must not leave anything waiting to be sent, or later syncs would have more to push.
  expect(await db.dbCountUnsynced()).toBe(0);
});
