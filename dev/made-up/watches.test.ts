/*
 * Tries the made-up providers through the routes of a running server, which starts anew for each
 * test with Robin as its first account. Tests that need a link get it through allow or wear, then
 * sync and compare what the app's own routes return. Where a test is about changes, it pulls them
 * since a server time noted before.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { addDays, localDateStr } from '@/domain/dates';
import { allow, wear } from '../../tests/support/wear';
import { serve, type Client } from '../../tests/support/serve';

let server: Awaited<ReturnType<typeof serve>>;
let robin: Client;
beforeEach(async () => {
  server = await serve();
  robin = await server.signUp('Robin');
});
afterEach(() => server.stop());

const today = localDateStr(new Date());
/**
 * Both ends count, so range(1) is today alone.
 */
const range = (days: number) => ({ from: addDays(today, 1 - days), to: today });
const stored = (maker = 'fitbit', days = 366) =>
  robin.get(`/wellness/${maker}/data?from=${addDays(today, 1 - days)}&to=${today}`);
const status = (maker = 'fitbit') => robin.get(`/wellness/${maker}/status`);

test('a link begins at the page of the maker, once, and brings the person back', async () => {
  expect(await status()).toMatchObject({ connected: false, configured: false });
  expect(await allow(robin, 'fitbit')).toBe('/?fitbit=connected#/wellness');
  expect(await allow(robin, 'withings', '?native=1')).toBe('zelvora://wellness?withings=connected');
  // The link was made as fitbit; google-health is another name for the same one.
  expect(await robin.get('/wellness/google-health/status')).toMatchObject({ connected: true });
  const config = await robin.get('/wellness/google-health/config');
  expect(config).toEqual({ client_id: 'id', redirect_uri: '' });

  // Asking again gives a fresh state, as the one of the first link is used up.
  const { url } = await robin.get('/wellness/fitbit/authorize');
  const back = `/wellness/fitbit/callback${new URL(url).search}&error=access_denied`;
  // The location is read from the redirect itself. Decoding leaves each plus sign in place of a
  // space, which is why the expected messages have them.
  const ends = async (path: string) =>
    decodeURIComponent((await robin.send('GET', path)).headers.get('location')!);
  expect(await ends(back)).toMatch('fitbit=error&msg=Access+was+not+given');
  // The refusal before has already taken this state, so even a code no longer gives access.
  expect(await ends(back.replace('error', 'code'))).toMatch('This+took+too+long');

  // Whoever is led to another one's way back does not lend them a watch.
  const cleo = await server.signUp('Cleo');
  // Cleo begins a link, and Robin's session then opens the callback with her state: the owners
  // differ, so nothing is stored.
  await cleo.put('/wellness/garmin/config', { consumer_key: 'id', consumer_secret: 'secret' });
  const { search } = new URL((await cleo.get('/wellness/garmin/authorize')).url);
  expect(await ends(`/wellness/garmin/callback${search}&code=yes`)).toMatch('garmin=error');
  expect(await cleo.get('/wellness/garmin/status')).toMatchObject({ connected: false });
});

test('three months come in one go, and again they are the same', async () => {
  await wear(robin, { makers: ['fitbit', 'withings'], days: 90 });
  const [first, weights] = [await stored(), await stored('withings')];
  const days = Object.values(first) as Record<string, number>[];
  // Some days have no readings, so fewer than 90 come back.
  expect(days.length).toBeGreaterThan(70);
  expect(days.length).toBeLessThan(90);
  expect(Object.keys(weights).length).toBeGreaterThanOrEqual(37);
  const since = (await robin.get('/sync/pull')).server_time;
  // Today is left out, because its values still grow with the hour.
  const past = { from: addDays(today, -80), to: addDays(today, -1) };
  // Days read after their end are free of the hourly limit; otherwise these 80 on top of the 90
  // before would go beyond 150.
  expect(await robin.post('/wellness/fitbit/sync', past)).toMatchObject({ synced: 80 });
  const { wellness } = await robin.get(`/sync/pull?since=${encodeURIComponent(since)}`);
  expect(wellness).toEqual([]);

  const [run] = (
    await robin.get(`/wellness/fitbit/workouts?from=${past.from}&to=${past.to}`)
  ).filter(({ has_gps }: { has_gps: number }) => has_gps);
  const path = `/wellness/fitbit/workouts/${encodeURIComponent(run.source_id)}/gps`;
  const { gps_data } = await robin.post(path);
  expect(gps_data).toHaveLength(600);
  const { workouts } = await robin.get(`/sync/pull?since=${encodeURIComponent(since)}`);
  // The array has to match in length as well: since the noted time, the workout that got its track
  // is the only one changed.
  expect(workouts).toMatchObject([
    { source_id: run.source_id, gps_data, distance_km: run.distance_km },
  ]);
});

test('Fitbit answers for 150 days an hour, and later for the rest', async () => {
  await allow(robin, 'fitbit');
  const year = () => robin.post('/wellness/fitbit/sync', range(365));
  expect(await year()).toMatchObject({ synced: 150, rateLimited: true });
  vi.setSystemTime(Date.now() + 61 * 60_000);
  const { synced } = await year();
  // The 150 days of before come back free if they left readings and are over, and 150 others are
  // added. Days without readings never count as complete and cost again, so the sum stays below
  // 300: with 140 complete ones it would be 290.
  expect(synced).toBeGreaterThan(270);
  vi.useRealTimers();
});

test('access that was taken away is missed with the next sync; what was measured stays', async () => {
  await wear(robin, { makers: ['withings'], days: 30 });
  const before = await stored('withings');
  const page = await robin.send('POST', '/wellness/withings/consent');
  expect(await page.text()).toMatch('Zelvora has no access');
  // Nothing has asked the maker since, so the link still looks whole; the refused sync below is
  // what ends it.
  expect(await status('withings')).toMatchObject({ connected: true });
  const refused = await robin.send('POST', '/wellness/withings/sync', range(1));
  expect([refused.status, await refused.json()]).toEqual([401, { error: 'Access was revoked.' }]);
  expect(await status('withings')).toMatchObject({ connected: false, configured: true });
  expect(await stored('withings')).toEqual(before);
});

test('a weight on the scale is that of the diary, unless somebody typed one', async () => {
  const weigh = (date: string, value: number) =>
    robin.post('/sync/push', {
      wellness: [{ date, source: 'health_connect', metric_type: 'weight_kg', value }],
    });
  const weight = async (date: string) => (await robin.get(`/diary/${date}`)).body_stats;
  // The setting is still off, so this weight doesn't reach the diary.
  await weigh('2026-03-04', 80);
  expect(await weight('2026-03-04')).toEqual({});

  await robin.put('/settings', { key: 'mirrorWellnessWeight', value: true });
  await robin.put('/diary/2026-03-06', { body_stats: { weight: 170, weight_unit: 'lb' } });
  // Each date is weighed twice: the second value replaces the mirrored 80 on the 5th, while the
  // typed 170 lb on the 6th withstands both.
  for (const kilograms of [80, 79.5])
    for (const date of ['2026-03-05', '2026-03-06']) await weigh(date, kilograms);
  expect(await weight('2026-03-05')).toEqual({ weight: 79.5, weight_unit: 'kg' });
  expect(await weight('2026-03-06')).toEqual({ weight: 170, weight_unit: 'lb' });
});

test("the administrator's credentials are for administrators only", async () => {
  const told = await robin.get('/app-config');
  expect(told).toMatchObject({ withings_client_secret: '••••••••' });
  const cleo = await server.signUp('Cleo');
  // The whole answer is searched as text, so not even the name of a secret's field may be in it.
  expect(JSON.stringify(await cleo.get('/app-config'))).not.toMatch('secret');
});
