/*
 * Tests the links with watches and scales from the request to the stored reading: a whole server
 * talks to made-up providers, and what it stores is compared with what `measured` and `livedDay`
 * say of the same account and day. Each test gets a new server on which Robin signs up first. The
 * date and the intervals are faked: `pass` moves the date, `vi.advanceTimersByTime` also fires the
 * server's intervals, and `soon` or `done` then waits for the work that this began.
 * `server.faults` replaces or holds back answers of the providers and lists the requests that
 * reached them.
 */
import { readFile, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { addDays, localDateStr } from '@/domain/dates';
import { DAY, MINUTE } from '@/domain/lengths-of-time';
import { GOOGLE_SCOPES } from '@/domain/wellness/access';
import { measured, recordedWorkout } from '../dev/made-up/measured';
import { livedDay } from '../dev/made-up/person';
import { TOO_MANY } from '../dev/services/too-many';
import { serve, type Client } from '../tests/support/serve';
import { allow, connect, register } from '../tests/support/wear';

let server: Awaited<ReturnType<typeof serve>>;
/**
 * The helpers below read this at each call, so they follow when a test signs Robin up anew.
 */
let robin: Client;
beforeEach(async () => {
  // `setTimeout` stays real, so that requests and their time limits go on by themselves.
  vi.useFakeTimers({ toFake: ['Date', 'setInterval', 'clearInterval'], now: Date.now() });
  server = await serve('', undefined, { keepsTime: true });
  robin = await server.signUp('Robin');
  vi.spyOn(console, 'warn').mockReturnValue();
});
afterEach(async () => {
  vi.useRealTimers();
  await server.stop();
});

const today = () => localDateStr(new Date());
/**
 * Today counts: `range(14)` is today and the 13 days before it, hence `synced: 14`.
 */
const range = (days: number) => ({ from: addDays(today(), 1 - days), to: today() });
/**
 * Returns the readings by date and then by metric. 400 days are more than any test here fetches.
 */
const stored = (
  source = 'fitbit',
  person = robin,
): Promise<Record<string, Record<string, unknown>>> =>
  person.get(`/wellness/${source}/data?from=${addDays(today(), -400)}&to=${today()}`);
/**
 * Without a source this asks for the scale, while `stored` takes the watch.
 */
const status = (source = 'withings', person = robin) => person.get(`/wellness/${source}/status`);
/**
 * Compares only the beginning of the path, so '/withings' counts requests for tokens as well as
 * those for readings.
 */
const asked = (path: string) => server.faults.requests.filter((one) => one.path.startsWith(path));
const sync = (source: string, body: object, person = robin) =>
  person.post(`/wellness/${source}/sync`, body);
/**
 * With faked timers, `vi.waitFor` moves the faked clock on a little at each check, so an interval
 * may fire while a test waits.
 */
const soon = (check: () => unknown) => vi.waitFor(check, 25_000);
/** Waits until nothing is being fetched any more. */
const done = (source = 'withings') =>
  soon(async () => expect(await status(source)).toMatchObject({ progress: null }));
/**
 * Moves the date but fires no interval. Tests that need the server to act by itself advance the
 * timers, too.
 */
const pass = (ms: number) => vi.setSystemTime(Date.now() + ms);
/** Returns the past days, the latest one first. */
const pastDays = (days: number) =>
  Array.from({ length: days }, (_, ago) => addDays(today(), -1 - ago));
/**
 * Nobody steps on the scale every day, so tests take only the days with a weighing. Robin is
 * account 1 at the provider, Cleo account 2.
 */
const weighedOn = (days: number, account = 1) =>
  pastDays(days).filter((day) => livedDay(account, day).weighing);

test('a scale can be connected from the beginning, and its weight is in the diary', async () => {
  expect(await status()).toMatchObject({ connected: false, configured: false });
  await connect(server, robin, 'withings');
  expect(await status()).toMatchObject({ connected: true, withingsUserId: '2041' });
  expect(await sync('withings', range(14))).toMatchObject({ synced: 14, left: 0 });
  const days = await stored('withings');
  // The 14 fetched days without today leave 13.
  const weighed = weighedOn(13);
  for (const day of weighed) {
    const { visceral_fat_index: _, ...values } = measured('withings', 1, day);
    // The readings come wrapped in an object: a weight of 80 is stored as `{ value: 80 }`.
    const known = Object.entries(values).map(([metric, value]) => [metric, { value }]);
    expect(days[day]).toMatchObject(Object.fromEntries(known));
  }
  // Robin has typed no weight, so the one in the diary can only come from the scale.
  const { kg } = livedDay(1, weighed[0]!).weighing!;
  const { body_stats } = await robin.get(`/diary/${weighed[0]}`);
  expect(body_stats).toEqual({ weight: kg, weight_unit: 'kg' });

  // Fetching the same readings again must not mark them as changed, or phones would load all of
  // them after each sync.
  const since = (await robin.get('/sync/pull')).server_time;
  await sync('withings', range(14));
  const { wellness } = await robin.get(`/sync/pull?since=${encodeURIComponent(since)}`);
  expect(wellness).toEqual([]);
});

test('a watch brings its days, its nights and the route of a run', async () => {
  // Robin wants to hear of workouts, but needs no list of them.
  await robin.put('/settings', { key: 'notifWorkoutSummary', value: true });
  await connect(server, robin, 'fitbit');
  // The sync goes by the name `google-health`, but the readings are found under `fitbit`.
  expect(await sync('google-health', range(14))).toMatchObject({ synced: 14 });
  const days = await stored();
  const worn = Object.keys(days).filter((day) => day < today());
  // With no days the loop below would check nothing and still pass.
  expect(worn.length).toBeGreaterThan(8);
  for (const day of worn) {
    // The values for sleep are taken out, because they can't be compared exactly.
    const {
      sleep_score: _,
      sleep_duration_min,
      sleep_wake_min,
      sleep_efficiency,
      ...values
    } = measured('fitbit', 1, day);
    expect(days[day]).toMatchObject(values);
    // Google counts short awakenings as sleep.
    const inBed = sleep_duration_min! + sleep_wake_min!;
    // Only the sum has to fit: 400 minutes asleep and 30 awake may come back as 410 and 20.
    expect(Number(days[day]!.sleep_duration_min) + Number(days[day]!.sleep_wake_min)).toBe(inBed);
    // More minutes that count as sleep can only raise the efficiency; one point is left for
    // rounding.
    expect(days[day]!.sleep_efficiency).toBeGreaterThanOrEqual(sleep_efficiency! - 1);
    expect(days[day]!.sleep_score).toBeGreaterThan(30);
  }
  // Needs a workout with a distance, because only such a one can have a route.
  const date = pastDays(13).find((day) => recordedWorkout(1, day)?.km);
  const [run] = await robin.get(`/wellness/fitbit/workouts?date=${date}`);
  const { km, heartRate, maxHeartRate } = recordedWorkout(1, date!)!;
  expect(run).toMatchObject({
    activity_name: 'Running',
    distance_km: km,
    has_gps: 1,
    avg_hr: heartRate,
    max_hr: maxHeartRate,
  });
  // The route is fetched by a request of its own. Afterwards the list of workouts contains it,
  // too.
  const { gps_data } = await robin.post(`/wellness/fitbit/workouts/${run.source_id}/gps`);
  expect(gps_data).toHaveLength(588);
  expect(await robin.get(`/wellness/fitbit/workouts?date=${date}`)).toMatchObject([{ gps_data }]);
});

test('whoever leaves a box unticked on Google’s page hears of it, and gets all other readings', async () => {
  await register(server, robin, 'fitbit');
  const { activity, health } = GOOGLE_SCOPES;
  // Sleep is left out, so the link works but brings no nights.
  const back = await allow(robin, 'fitbit', { ticked: [activity, health] });
  // `allow` returns the address at which the person ends up. The message may follow a "?" or a
  // "#", so it is split at both.
  expect(new URLSearchParams(back.split(/[?#]/)[1]).get('msg')).toMatch('tick every box');
  expect(await sync('google-health', range(14))).toMatchObject({ synced: 14 });
  expect(await status('fitbit')).toMatchObject({ connected: true, trouble: 'unticked' });
  const [day] = Object.values(await stored());
  expect(day).toHaveProperty('steps');
  expect(day).toHaveProperty('vo2_max');
  expect(day).not.toHaveProperty('sleep_duration_min');
  // Where somebody runs is their own business.
  await allow(robin, 'fitbit', { ticked: [activity, health, GOOGLE_SCOPES.sleep] });
  // The location is still unticked, but that doesn't count as trouble.
  await sync('google-health', range(14));
  expect(await status('fitbit')).toMatchObject({ connected: true, trouble: null });
});

test('naps don’t count as nights, and older watches without stages or active minutes work', async () => {
  const day = addDays(today(), -1);
  const [year, month, date] = day.split('-').map(Number);
  const civil = (hours: number) => ({ date: { year, month, day: date }, time: { hours } });
  // Both sleeps have a period of 480 minutes and differ in the time asleep. For the night, 420 /
  // 480 gives the efficiency of 87.5.
  const sleep = (from: number, to: number, minutesAsleep: string, more: object) => ({
    sleep: {
      interval: { civilStartTime: civil(from), civilEndTime: civil(to) },
      summary: { minutesAsleep, minutesInSleepPeriod: '480', minutesAwake: '60' },
      ...more,
    },
  });
  const types = '/google/v4/users/me/dataTypes';
  // The nap has more minutes of sleep than the night, 500 against 420, so whoever took the longest
  // sleep would choose wrongly.
  server.faults.answer(`GET ${types}/sleep/dataPoints:reconcile`, 200, {
    dataPoints: [
      sleep(13, 15, '500', { metadata: { nap: true } }),
      sleep(0, 8, '420', { type: 'CLASSIC', stages: [{ type: 'ASLEEP' }] }),
    ],
  });
  server.faults.answer(`POST ${types}/active-minutes/dataPoints:dailyRollUp`, 200, {});
  // Stand in for the active minutes: 1200 s and 600 s are 30 minutes, and the sedentary time
  // doesn't count.
  const levels = [
    { activityLevelType: 'VERY_ACTIVE', totalDuration: '1200s' },
    { activityLevelType: 'MODERATELY_ACTIVE', totalDuration: '600s' },
    { activityLevelType: 'SEDENTARY', totalDuration: '60000s' },
  ];
  server.faults.answer(`POST ${types}/activity-level/dataPoints:dailyRollUp`, 200, {
    rollupDataPoints: [
      {
        civilStartTime: civil(0),
        activityLevel: { activityLevelRollupsByActivityLevelType: levels },
      },
    ],
  });
  await connect(server, robin, 'fitbit');
  await sync('fitbit', { date: day });
  const { sleep_deep_min, ...values } = (await stored())[day]!;
  // A night without stages has no deep sleep to report, and a 0 would be a false reading.
  expect(sleep_deep_min).toBeUndefined();
  expect(values).toMatchObject({
    sleep_duration_min: 420,
    sleep_efficiency: 87.5,
    sleep_start_min: 0,
    sleep_end_min: 480,
    active_minutes: 30,
  });
  // Google says only later that the night is over.
  const { wellness } = await robin.get('/sync/pull');
  // Metadata marks readings that may still change. The night's score is among them, the active
  // minutes are not.
  const open = wellness.filter(({ metadata }: { metadata: string }) => metadata !== '{}');
  expect(open.map(({ metric_type }: { metric_type: string }) => metric_type)).toContain(
    'sleep_score',
  );
  expect(open).not.toContainEqual(expect.objectContaining({ metric_type: 'active_minutes' }));
});

test('only the person who asked for access to a provider gets it, and only once', async () => {
  await register(server, robin, 'withings');
  expect(await allow(robin, 'withings', { answer: 'no' })).toMatch(/withings=error&msg=You\+didn/);
  expect(await status()).toMatchObject({ connected: false });
  const { url } = await robin.get('/wellness/withings/authorize');
  const cleo = await server.signUp('Cleo');
  // The address of Robin's own request for access, with a code added as if the provider had sent
  // the person back.
  const path = `/wellness/withings/callback${new URL(url).search}&code=yes`;
  // The order matters. Cleo is refused because she didn't ask, and Robin after her because the
  // request is used up. The plus signs are literal, as `toMatch` only looks for a string inside
  // the address.
  for (const person of [cleo, robin])
    expect((await person.send('GET', path)).headers.get('location')).toMatch('This+took+too+long');

  // With `native=1` the way back leads into the app instead of to a page.
  expect(await allow(robin, 'withings', { query: '?native=1' })).toBe(
    'zelvora://wellness?withings=connected',
  );
  // Withings checks the address when it is registered.
  const looks = await server.anybody.send('HEAD', '/wellness/withings/callback');
  expect(looks.status).toBe(200);
});

test('everybody can use the app that an administrator has registered, and nobody sees its secret', async () => {
  await register(server, robin, 'withings');
  const shared = await robin.get('/app-config');
  expect(shared).toMatchObject({
    withings_client_id: expect.stringMatching('app-'),
    withings_client_secret: '••••••••',
    withings_redirect_uri: `${robin.url}/api/wellness/withings/callback`,
  });
  // A masked secret that comes back stands for the stored one.
  const { withings_client_id: client_id } = shared;
  // If the dots were stored as the secret, Cleo couldn't connect below.
  await robin.put('/wellness/withings/config', { client_id, client_secret: '••••••••' });

  const cleo = await server.signUp('Cleo');
  expect(await status('withings', cleo)).toMatchObject({ configured: true, connected: false });
  // She can use the app, but not even its name or address is shown to her.
  expect(JSON.stringify(await cleo.get('/app-config'))).not.toMatch('withings');
  expect(await cleo.get('/wellness/withings/config')).toEqual({ client_id: '', redirect_uri: '' });
  expect(await allow(cleo, 'withings', { account: 2 })).toMatch('withings=connected');
  await cleo.put('/wellness/withings/config', { client_id: 'own', client_secret: 'own-secret' });
  expect(await robin.get('/app-config')).toMatchObject({ withings_client_id: client_id });
  // Her link goes on with the app that it was made for.
  pass(4 * 60 * MINUTE);
  // Her token has expired by now, and it can only be renewed with Robin's app, not with the one
  // she has entered since.
  expect(await sync('withings', range(1), cleo)).toMatchObject({ synced: 1 });

  // SQLite may still hold the latest writes in its log, so both files are searched. A log that
  // doesn't exist counts as empty.
  const database = await readFile(join(server.folder, 'server.db'));
  const log = await readFile(join(server.folder, 'server.db-wal')).catch(() => Buffer.alloc(0));
  for (const file of [database, log]) expect(file.includes('own-secret')).toBe(false);
});

test('three devices that sync with an expired token renew it only once', async () => {
  await connect(server, robin, 'withings');
  // Connecting already fetches readings. That has to end first, or its requests would be counted
  // below.
  await done();
  pass(4 * 60 * MINUTE);
  const before = asked('/withings/v2/oauth2').length;
  const answers = await Promise.all([1, 2, 3].map(() => sync('withings', { date: today() })));
  expect(answers.map(({ synced }) => synced)).toEqual([1, 1, 1]);
  // The three requests share one renewal.
  expect(asked('/withings/v2/oauth2').length - before).toBe(1);
  // The provider may end a token before its time.
  server.faults.answer('POST /withings/measure', 200, { status: 401, body: {} }, 1);
  // The refused request leads to a new token and a second try, and the person notices nothing.
  expect(await sync('withings', { date: today() })).toMatchObject({ synced: 1 });
});

test.each([
  ['withings', 'taken away', "has ended Zelvora's access"],
  ['fitbit', 'a week old', 'until you publish your app'],
] as const)(
  '%s access that is %s ends with a sentence for the person, and old readings stay',
  async (source, how, why) => {
    // Sets up push messages for Robin, so that the test sees whether the server tells of the lost
    // link.
    for (const [key, value] of Object.entries({
      notifSyncFailures: true,
      notifPushService: 'ntfy',
      ntfyTopic: 'robin',
      ntfyUrl: `${new URL(server.services.withings).origin}/push/ntfy`,
    }))
      await robin.put('/settings', { key, value });
    // Access through an app that isn't published ends after a week. The scale's app is published,
    // so that its access ends only when it is taken away.
    await register(server, robin, source, how === 'a week old' ? {} : { published: 'on' });
    await allow(robin, source);
    await done(source);
    const before = await stored(source);
    const pushed = async () =>
      (await fetch(`${new URL(server.services.withings).origin}/push/messages`)).json();
    // The first push message fails, so the server has to send it again.
    server.faults.answer('POST /push/ntfy/robin', 503, {}, 1);
    if (how === 'a week old') {
      // The server notices by itself, because Robin doesn't open the app.
      pass(8 * DAY);
      // Moving the date fires nothing; this lets the server's interval run.
      vi.advanceTimersByTime(MINUTE);
      await soon(async () => expect(await status(source)).toMatchObject({ connected: false }));
    } else await fetch(`${server.services.withings}/account`, { method: 'POST' });

    // The second refusal must give the same reason, although the link has already ended by then.
    for (let times = 0; times < 2; times++) {
      const refused = await robin.send('POST', `/wellness/${source}/sync`, range(1));
      expect(refused.status).toBe(401);
      expect((await refused.json()).error).toMatch(why);
    }
    expect(await status(source)).toMatchObject({
      connected: false,
      configured: true,
      trouble: source === 'fitbit' ? 'google_ended' : 'ended',
    });
    expect(await stored(source)).toMatchObject(before);
    // After the first minute there must be more than 0 requests, after the second and third more
    // than 1. The third minute gives a needless further message time to show up.
    for (let minute = 0; minute < 3; minute++) {
      vi.advanceTimersByTime(MINUTE);
      await soon(() => expect(asked('/push/ntfy').length).toBeGreaterThan(Math.min(minute, 1)));
    }
    // One failed try and one that worked; after that nothing more is sent.
    expect(asked('/push/ntfy')).toMatchObject([{ status: 503 }, { status: 200 }]);
    expect(await pushed()).toMatchObject([{ title: expect.stringMatching('disconnected') }]);
  },
);

test('a day that was read before its end is read again with any later sync', async () => {
  // At two in the afternoon the day is surely unfinished.
  vi.setSystemTime(new Date().setHours(14, 0));
  const day = today();
  await robin.put('/settings', { key: 'fitbitSyncMode', value: 'manual' });
  await connect(server, robin, 'fitbit');
  // Reads `calories_out`, which grows until the day is over.
  const steps = async () => (await stored())[day]?.calories_out;
  await sync('fitbit', { date: day });
  const before = await steps();
  pass(DAY);
  // Asks only for the new day. The unfinished one must come along by itself.
  await sync('fitbit', { date: today() });
  expect(await steps()).toBe(measured('fitbit', 1, day).calories_out);
  // There may have been no reading at two o'clock, and then there is nothing to compare.
  if (before !== undefined) expect(await steps()).toBeGreaterThan(Number(before));
});

test('half a year is fetched in pieces, also after a restart, and nothing twice', async () => {
  await connect(server, robin, 'fitbit');
  await done('fitbit');
  // The newest days are there, all others wait.
  const heal = server.faults.hold(
    'POST /google/v4/users/me/dataTypes/floors/dataPoints:dailyRollUp',
  );
  // Not awaited, because its answer is held back. The restart may cut the connection, hence the
  // `catch`.
  const answer = robin.send('POST', '/wellness/fitbit/sync', range(180)).catch(() => null);
  await soon(() => expect(asked('/google/v4/users/me/dataTypes/floors').length).toBe(2));
  heal();
  // Set right after the first hold is lifted, so that one piece gets through and the next one
  // waits: 14 of 180 days.
  const again = server.faults.hold(
    'POST /google/v4/users/me/dataTypes/floors/dataPoints:dailyRollUp',
  );
  await soon(async () =>
    expect((await status('fitbit')).progress).toEqual({ done: 14, total: 180 }),
  );
  // The stopped server's faked intervals would otherwise fire beside those of the new one.
  vi.clearAllTimers();
  await server.restart();
  again();
  await answer;
  // Only the first piece was stored before the restart.
  const known = Object.keys(await stored()).length;
  expect(known).toBeLessThan(15);
  // Nobody asks again: the server's interval takes up the days that were left.
  vi.advanceTimersByTime(MINUTE);
  await done('fitbit');
  const days = await stored();
  // Fewer than 180, because a day on which the watch wasn't worn has no readings.
  expect(Object.keys(days).length).toBeGreaterThan(150);
  // One request per day would already make 180, so this holds only if days are fetched together.
  expect(asked('/google/v4').length).toBeLessThan(140);
  expect((await status('fitbit')).lastSyncedAt).toBeTruthy();
});

test('days that a provider refuses now are fetched later, and one broken answer delays no other', async () => {
  await connect(server, robin, 'fitbit');
  await done('fitbit');
  const { faults } = server;
  const data = 'POST /google/v4/users/me/dataTypes/*';
  faults.answer(data, ...TOO_MANY.google());
  // The refused days aren't lost; all 30 stay in the queue.
  expect(await sync('fitbit', range(30))).toMatchObject({ synced: 0, rateLimited: true, left: 30 });
  expect((await status('fitbit')).progress).toEqual({ done: 0, total: 30 });
  faults.clear();
  // Until the pause is over nobody asks.
  const before = asked('/google/v4').length;
  expect(await sync('fitbit', { date: today() })).toMatchObject({ synced: 0, rateLimited: true });
  // The server refuses by itself during the pause, without a request to Google.
  expect(asked('/google/v4').length).toBe(before);

  // The latest stored day. Its steps were fetched before the broken answers below.
  const [worn] = Object.keys(await stored()).reverse();
  // An entry without a date can't be assigned to any day.
  const broken = { rollupDataPoints: [{ civilStartTime: {} }] };
  faults.answer('POST /google/v4/users/me/dataTypes/steps/dataPoints:dailyRollUp', 200, broken);
  // Gives a reading for a day that isn't among those asked for. It must not create that day.
  faults.answer(
    'GET /google/v4/users/me/dataTypes/daily-resting-heart-rate/dataPoints:reconcile',
    200,
    {
      dataPoints: [
        { dailyRestingHeartRate: { date: { year: 2026, month: 1, day: 2 }, beatsPerMinute: '0' } },
      ],
    },
  );
  // Long enough for the pause to end and the interval to fire.
  vi.advanceTimersByTime(2 * MINUTE);
  await done('fitbit');
  const days = await stored();
  expect(Object.keys(days).length).toBeGreaterThan(20);
  expect(days['2026-01-02']).toBeUndefined();
  const older = Object.keys(days).filter((day) => day < addDays(today(), -10));
  // These days came after the steps broke. They lack the steps but have the floors, so one bad
  // answer didn't hold up the rest.
  expect(older.every((day) => days[day]!.steps === undefined && days[day]!.floors)).toBe(true);
  // A broken answer doesn't erase steps that were already stored.
  expect(days[worn!]).toMatchObject({ steps: expect.any(Number) });
});

test('nobody gets the weight of another person on the same scale, not even by mistake', async () => {
  const cleo = await server.signUp('Cleo');
  await connect(server, robin, 'withings', 1);
  await allow(cleo, 'withings', { account: 2 });
  for (const person of [robin, cleo]) await sync('withings', range(30), person);
  // The index starts at 0 and the provider's accounts at 1, so Robin is 0 + 1 and Cleo 1 + 1.
  for (const [account, person] of [robin, cleo].entries()) {
    const days = await stored('withings', person);
    for (const day of weighedOn(29, account + 1))
      expect(days[day]!.weight_kg).toEqual({ value: livedDay(account + 1, day).weighing!.kg });
  }
  // The scale took Cleo for Robin until they corrected it.
  const [day] = weighedOn(29);
  const free = Object.keys(await stored('withings'));
  // Takes a day with a weighing if it was fetched and stored, otherwise the first stored day.
  const other = range(30).from <= day! && free.includes(day!) ? day! : free[0]!;
  // The provider now says that Robin has no measurements at all.
  server.faults.answer('POST /withings/measure', 200, {
    status: 0,
    body: { timezone: 'UTC', more: 0, measuregrps: [] },
  });
  expect((await robin.get(`/diary/${other}`)).body_stats).toHaveProperty('weight');
  await sync('withings', range(30));
  // An empty answer that succeeded removes the stored readings, and with them the weight in the
  // diary.
  expect(await stored('withings')).toEqual({});
  expect((await robin.get(`/diary/${other}`)).body_stats).toEqual({});
});

test('scheduled readings are fetched at the person’s local time, even if nobody opens the app', async () => {
  const settings = { timezone: 'America/Los_Angeles', withingsSyncMode: 'scheduled' };
  await robin.put('/settings/bulk', { settings });
  // It is eleven o'clock where Robin lives.
  vi.setSystemTime(new Date(`${new Date().getFullYear() + 1}-06-10T18:00:00Z`));
  robin = await server.signUp('Robin');
  await connect(server, robin, 'withings');
  await done();
  const fetched = () => asked('/withings/measure').length;
  const before = fetched();
  // From 11:00 this leads to 13:59, a minute before the readings are due. The two minutes below
  // lead to 14:01.
  vi.advanceTimersByTime(3 * 60 * MINUTE - MINUTE);
  expect(fetched()).toBe(before);
  vi.advanceTimersByTime(2 * MINUTE);
  await soon(() => expect(fetched()).toBeGreaterThan(before));
  await done();
  const once = fetched();
  vi.advanceTimersByTime(60 * MINUTE);
  // Once a day is enough: the next hour brings no further request.
  expect(fetched()).toBe(once);
});

test('a server without accounts knows when it may fetch readings', async () => {
  // Robin has signed up on the common server, so this test needs one without accounts.
  const alone = await serve('', undefined, { keepsTime: true });
  onTestFinished(alone.stop);
  const watches = { withingsSyncMode: 'manual' };
  await alone.anybody.put('/settings/bulk', { settings: { watches } });
  await connect(alone, alone.anybody, 'withings');
  // In manual mode, connecting alone fetches nothing.
  expect(await status('withings', alone.anybody)).toMatchObject({
    connected: true,
    lastSyncedAt: null,
    progress: null,
  });
});

test('a server without accounts fetches workouts for who only wants to hear of them', async () => {
  const { anybody, ...alone } = await serve();
  onTestFinished(alone.stop);
  // The reminders are those of another device.
  const watches = { notifWorkoutSummary: true };
  // Says the opposite of `watches` and must not override it.
  const reminders = { notifWorkoutSummary: false };
  await anybody.put('/settings/bulk', { settings: { watches, reminders } });
  await connect(alone, anybody, 'fitbit');
  await sync('google-health', range(14), anybody);
  const date = pastDays(13).find((day) => recordedWorkout(1, day));
  expect(await anybody.get(`/wellness/fitbit/workouts?date=${date}`)).toHaveLength(1);
});

test('a backup doesn’t end links with watches, and a deleted account ends only its own', async () => {
  const cleo = await server.signUp('Cleo');
  await register(server, robin, 'withings');
  // The backup is older than both links, so restoring it would remove them if links were taken
  // from it.
  const { filename } = await robin.post('/full-backup');
  await allow(robin, 'withings');
  await allow(cleo, 'withings', { account: 2 });
  pass(4 * 60 * MINUTE);
  await robin.post(`/full-backup/${filename}/restore`);
  // The tokens have expired as well, so the links must not only still be there but also be able to
  // renew themselves.
  for (const person of [robin, cleo])
    expect(await sync('withings', range(7), person)).toMatchObject({ synced: 7 });

  // A machine that has lost its key can't read them any more.
  await rm(join(server.folder, 'secrets.key'));
  const refused = await robin.send('POST', '/wellness/withings/sync', range(1));
  expect([refused.status, (await refused.json()).error]).toEqual([
    401,
    expect.stringMatching('key'),
  ]);
  // The link is reported as unreadable instead of merely missing, so that Robin learns why it has
  // ended.
  expect(await status()).toMatchObject({ connected: false, trouble: 'unreadable' });

  const { user } = await cleo.get('/auth/me');
  await robin.del(`/auth/users/${user.id}`);
  const requests = asked('/withings').length;
  vi.advanceTimersByTime(DAY);
  // Robin's link can't be read and Cleo's account is gone, so a whole day of intervals asks the
  // provider for nothing.
  expect(asked('/withings').length).toBe(requests);
});

test('an account that is deleted during the question for access gets no link', async () => {
  await register(server, robin, 'withings');
  const cleo = await server.signUp('Cleo');
  const { user } = await cleo.get('/auth/me');
  // Holds back the exchange for a token, so that the account can be deleted in the middle of it.
  const heal = server.faults.hold('POST /withings/v2/oauth2');
  const back = allow(cleo, 'withings');
  // The deletion has to wait until the exchange is under way, or it would come before the part
  // that is tested.
  await soon(() => expect(asked('/withings/v2/oauth2')).not.toEqual([]));
  await robin.del(`/auth/users/${user.id}`);
  heal();
  expect(await back).toContain('withings=error');
  // No link came about, so no readings were asked for.
  expect(asked('/withings/measure')).toEqual([]);
});
