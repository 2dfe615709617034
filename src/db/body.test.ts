/*
 * Checks how exercise, fasts, wellness values and workouts are stored, by calling the database
 * functions against a phone that is simulated in this process. Each test starts its own phone
 * before it touches the database, and expects to find no rows of an earlier test. Within a test
 * the steps build on each other, so their order matters.
 */
import { expect, test } from 'vitest';
import { localId, serverId } from '@/domain/ids';
import { startPhone } from '../../dev/phone/in-process';

const DATE = '2026-03-05';
/**
 * The database is imported dynamically because a static import would be evaluated before
 * `startPhone` has run.
 */
const start = () => {
  startPhone();
  return import('.');
};

test('exercise is stored within its limits and on its day', async () => {
  const db = await start();
  // Each value breaks a limit: the texts are cut to 80 and 40 characters, `met` is capped at 25,
  // and 12.6 kcal are rounded to 13.
  const typed = { name: 'x'.repeat(100), kcal: 12.6, distance: 'y'.repeat(50), met: 30 };
  const entry = await db.dbCreateActivity({ date: DATE, ...typed });
  const kept = {
    name: 'x'.repeat(80),
    kcal: 13,
    distance: 'y'.repeat(40),
    met: 25,
    is_template: 0,
  };
  expect(entry).toMatchObject({ ...kept, source: 'manual_form', duration_min: null });
  // Negative numbers become 0 and the new date is ignored. A duration of 0 is a value of its own
  // and must not turn into null.
  const changes = { date: '2026-03-06', kcal: -5, met: -2, duration_min: 0 };
  expect(await db.dbUpdateActivity(localId(entry.id), changes)).toMatchObject({
    ...kept,
    date: DATE,
    kcal: 0,
    met: 0,
    duration_min: 0,
    created_at: entry.created_at,
  });
  await db.dbCreateActivity({ date: DATE, name: 'Run', kcal: 300 });
  await db.dbUpsertWellness(DATE, 'garmin', 'active_calories', 449.6);
  await db.dbUpsertWellness(DATE, 'fitbit', 'active_calories', 20);
  // The first entry now has 0 kcal, so the sum is 0 + 300. Of the wearables only the higher value
  // counts, rounded from 449.6.
  expect(await db.dbActivityCalories(DATE)).toEqual({ manual: 300, wearable: 450 });
  await db.dbDeleteActivity(localId(entry.id));
  expect(await db.dbGetActivity(DATE)).toMatchObject([{ name: 'Run' }]);
  expect(await db.dbActivityCalories('2026-03-06')).toEqual({ manual: 0, wearable: 0 });
});

test('one fast runs at a time, and ends once', async () => {
  const db = await start();
  // A goal of 0 hours falls back to 16.
  const fast = await db.dbStartFast(0);
  expect(fast).toMatchObject({ goal_hours: 16, end_at: null });
  await expect(db.dbStartFast(12)).rejects.toThrow('A fast is already in progress.');
  const ended = await db.dbEndFast(localId(fast.id));
  // Ending a fast again must not move its end, or its length would grow with each call.
  expect((await db.dbEndFast(localId(fast.id)))!.end_at).toBe(ended!.end_at);
  expect(await db.dbGetActiveFast()).toBeNull();

  // An empty change leaves the whole record as it was. An `end_at` of null is a change, though: it
  // makes the fast run again.
  expect(await db.dbUpdateFast(localId(fast.id), {})).toEqual(ended);
  const reopened = await db.dbUpdateFast(localId(fast.id), { end_at: null, notes: 'on' });
  expect(reopened).toMatchObject({ end_at: null, notes: 'on', start_at: fast.start_at });
  expect(await db.dbGetActiveFast()).toEqual(reopened);
  await db.dbDeleteFast(localId(fast.id));
  expect(await db.dbGetFasts()).toEqual([]);
});

test('if several sources have a value, that of the phone’s health data counts', async () => {
  const db = await start();
  for (const [source, steps] of Object.entries({ health_connect: 5, withings: 7, fitbit: 6 }))
    await db.dbUpsertWellness(DATE, source, 'steps', steps, { from: source });
  // The 5 steps win although they are the lowest value, so here the source decides and not the
  // size.
  expect(await db.dbGetWellnessByDate(DATE)).toEqual({ [DATE]: { steps: 5 } });
  expect(await db.dbGetWellnessByDate(DATE, ['fitbit', 'withings'])).toEqual({
    [DATE]: { steps: 7 },
  });
  // The first deletion leaves the value alone, because it was written here and the server has not
  // delivered it. Once the server has sent its own value, the same deletion removes the row.
  const gone = [{ date: DATE, source: 'fitbit', metric_type: 'steps' }];
  await db.dbApplyServerDeletions({ wellness: gone });
  expect(await db.dbGetWellness(DATE, DATE, 'fitbit')).toMatchObject([
    { metadata: { from: 'fitbit' } },
  ]);
  await db.dbUpsertWellnessFromServer([{ ...gone[0]!, value: 9 }]);
  await db.dbApplyServerDeletions({ wellness: gone });
  expect(await db.dbGetWellness(DATE, DATE, 'fitbit')).toEqual([]);
});

test('a workout that was measured again is sent again', async () => {
  const db = await start();
  const run = { source: 'health_connect', source_id: 'r1', date: DATE, calories: 200 };
  const pending = async () => (await db.dbGetPendingChanges(await db.dbGetPendingIds())).workouts;
  await db.dbUpsertWorkoutLocal(run);
  // Stands for the server's answer: the rows that were sent, now with the id it gave them.
  const sent = (await pending()).map((row) => ({ ...row, server_id: serverId(4) }));
  await db.dbMarkSynced('workouts', sent);
  await db.dbUpsertWorkoutLocal(run);
  // The same measurement again changes nothing, so nothing waits. Other calories do, and the row
  // keeps its server id, so it is not taken for a new workout.
  expect(await pending()).toEqual([]);
  await db.dbUpsertWorkoutLocal({ ...run, calories: 250 });
  expect(await pending()).toMatchObject([{ calories: 250, server_id: 4 }]);

  const track = { points: [1, 2] };
  await db.dbUpsertWorkoutFromServer([{ ...run, id: serverId(4), gps_data: track }]);
  // This record has no track and names another day, yet the workout keeps its track and stays on
  // its date.
  await db.dbUpsertWorkoutFromServer([{ ...run, id: serverId(4), date: '2026-03-09' }]);
  expect(await db.dbGetWorkouts(DATE, DATE)).toMatchObject([{ gps_data: track, has_gps: false }]);
});
