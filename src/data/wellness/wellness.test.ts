/*
 * Runs the wellness module against a test server, whose `faults` can answer a request in the
 * server's place and keep a list of what was asked. `start` links the wanted sources first, then
 * loads the module and follows the links, so that the first reading of the states already finds
 * them connected. The tests call the module's functions and compare three things: the state of a
 * link, the last message shown and the bodies of the requests. State in the stores and on the
 * server lasts through a test, so the order of its steps matters.
 */
import { get } from 'svelte/store';
import { expect, onTestFinished, test, vi } from 'vitest';
import type { ReadingSource } from '@/domain/readings';
import { startBrowser } from '../../../tests/support/signed-in';
import { connect } from '../../../tests/support/wear';

/**
 * The day is passed to each sync, so the expected spans don't depend on the clock. Seven days up
 * to this one begin on 2026-12-04.
 */
const TODAY = '2026-12-10';

type Browser = Awaited<ReturnType<typeof startBrowser>>;

/** A server of a partner of Garmin. */
function playGarmin({ faults }: Browser, status = { connected: true, configured: true }) {
  // Garmin is played by fixed answers instead of being connected through `connect`. The `synced:
  // 1` is the count that later appears in "Synced 1 day from Garmin".
  faults.answer('GET /api/wellness/garmin/status', 200, status);
  faults.answer('POST /api/wellness/garmin/sync', 200, { synced: 1 });
}

async function start(...linked: ReadingSource[]) {
  const browser = await startBrowser();
  // Linking has to come before `followLinks`. A provider that is connected later still shows as
  // disconnected until its state is read again.
  for (const source of linked)
    if (source === 'garmin') playGarmin(browser);
    else await connect(browser, browser.ann, source);
  const wellness = await import('.');
  const { settings } = await import('@/app/settings');
  const { toasts } = await import('@/app/notices');
  onTestFinished(wellness.followLinks());
  // Withings gets a status even if it isn't linked, so this wait also ends for a `start()` without
  // sources.
  await vi.waitFor(() => expect(get(wellness.links).withings.status).toBeTruthy());
  return {
    ...browser,
    ...wellness,
    settings,
    // Reads the store at each call. A link kept in a variable would still show the state from
    // before a sync.
    link: (source: ReadingSource) => get(wellness.links)[source],
    said: () => get(toasts).at(-1)?.message,
    // Returns the bodies in the order in which they were sent. The empty array drops requests to
    // other paths, so the length is also the number of requests.
    asked: (path: string) =>
      browser.faults.requests.flatMap((one) =>
        one.path === `/api/wellness/${path}` ? [one.body] : [],
      ),
  };
}

test('a watch counts as disconnected only if the server has confirmed it', async () => {
  const { disconnectWatch, link, faults } = await start('fitbit', 'withings');
  expect(link('fitbit')).toMatchObject({ status: { connected: true }, isOlder: false, doing: [] });
  // `answer` returns a function that withdraws the answer again, here as `heal`.
  const heal = faults.answer('DELETE /api/wellness/*', 503, { error: 'Not now.' });
  await expect(disconnectWatch('fitbit')).rejects.toThrow('Not now.');
  // After the failure the link is still connected and `doing` is empty, so it doesn't look as if
  // the action were still running.
  expect(link('fitbit')).toMatchObject({ status: { connected: true }, doing: [] });
  heal();
  // A server may no longer know the older interface.
  faults.answer('DELETE /api/wellness/fitbit/disconnect', 404, { error: 'Not found' });
  await disconnectWatch('fitbit');
  // The 404 of the older interface doesn't make the call reject. Only the connection is gone: the
  // server's credentials remain, hence `configured`.
  expect(link('fitbit').status).toMatchObject({ connected: false, configured: true });
  expect(link('withings').status).toMatchObject({ connected: true });
});

test('whoever connects a scale has switched it on', async () => {
  const { connectWatch, settings, faults } = await start();
  // Replaces `assign` with a mock, so that going to the provider's page doesn't leave the test's
  // page.
  vi.stubGlobal('location', Object.assign(Object.create(location), { assign: vi.fn() }));
  faults.answer('GET /api/wellness/withings/authorize', 200, { url: 'https://withings.example' });
  void connectWatch('withings');
  await vi.waitFor(() => expect(settings.withingsEnabled.get()).toBe(true));
  vi.unstubAllGlobals();
});

test('a server without accounts keeps what another device has chosen for watches', async () => {
  const { ann, settings } = await start();
  // Written straight to the server, as another device would do it. This browser's own settings
  // don't know of it.
  await ann.put('/settings', { key: 'watches', value: { withingsSyncMode: 'scheduled' } });
  const { followChoices } = await import('./choices');
  followChoices();
  settings.workoutsEnabled.set(true);
  settings.notifWorkoutSummary.set(true);
  // The two new choices must be added to the stored value and not replace it. They are saved some
  // time after `set`, so the test asks until they have arrived.
  await vi.waitFor(async () =>
    expect((await ann.get('/settings')).watches).toEqual({
      withingsSyncMode: 'scheduled',
      workoutsEnabled: true,
      notifWorkoutSummary: true,
    }),
  );
});

test('after the provider’s page people see whether the connection has worked', async () => {
  const { ann, link, services } = await start();
  await connect({ services }, ann, 'withings');
  // The account was connected after `start` had read the states, so the link can't know of it yet.
  expect(link('withings').status).toMatchObject({ connected: false });
  // `persisted` is true if the browser brings a page back from its back/forward cache. Then no
  // script starts anew, and only this event can cause the state to be read again.
  dispatchEvent(Object.assign(new Event('pageshow'), { persisted: true }));
  await vi.waitFor(() => expect(link('withings').status).toMatchObject({ connected: true }));
});

test('if a provider has ended the access, the next sync says so', async () => {
  const { services, syncDays, link, said } = await start('withings');
  await syncDays('withings', TODAY);
  expect(said()).toBe('Synced 7 days from Withings');
  await fetch(`${services.withings}/account`, { method: 'POST' });
  await syncDays('withings', TODAY);
  // The sync has failed, yet the link is up to date, because `sync` reads the status in its
  // `finally`.
  expect(link('withings').status).toMatchObject({ connected: false, trouble: 'ended' });
  expect(said()).toBe('Withings disconnected — reconnect in Settings → Wellness');
});

test('saved credentials count as saved, even if the next request fails', async () => {
  const { configureWatch, link, faults, ann } = await start();
  faults.answer('GET /api/wellness/withings/status', 500, { error: 'Not now.' });
  await configureWatch('withings', { id: 'key', secret: 'secret', redirectUri: '' });
  // The status couldn't be read after saving, so the link falls back to a bare `connected: false`
  // without `configured`. The call itself still resolves.
  expect(link('withings').status).toEqual({ connected: false });
  faults.clear();
  // An empty secret keeps the stored one.
  const redirectUri = 'https://food.example.org/api/wellness/withings/callback';
  await configureWatch('withings', { id: 'other', secret: '', redirectUri });
  expect(link('withings').status).toMatchObject({ configured: true });
  expect(await ann.get('/app-config')).toMatchObject({
    withings_client_id: 'other',
    withings_redirect_uri: redirectUri,
  });
});

test('a sync fetches the chosen number of days', async () => {
  const { settings, syncDays, asked, said, faults } = await start('fitbit', 'garmin');
  await syncDays('fitbit', TODAY);
  expect(said()).toBe('Synced 7 days');
  // With one day Fitbit is asked with `date` instead of a span, and the message is the short
  // "Synced", provided that nothing is left or rate limited.
  settings.wellnessSyncRange.set(1);
  await syncDays('fitbit', TODAY);
  expect(said()).toBe('Synced');
  settings.wellnessSyncRange.set(365);
  await syncDays('fitbit', TODAY);
  expect(said()).toMatch(/365 days/);
  // The spans include both ends: 365 days go back 364, from 2026-12-10 to 2025-12-11. The requests
  // go to `fitbit`, because `olderPath` is preferred to `path`.
  expect(asked('fitbit/sync').slice(0, 3)).toEqual([
    { from: '2026-12-04', to: TODAY },
    { date: TODAY },
    { from: '2025-12-11', to: TODAY },
  ]);
  // The total is computed from the answer: 14 loaded and 351 left make 365. What is left is looked
  // at before `rateLimited`, so the next answer has to come without `left`.
  const left = faults.answer('POST /api/wellness/fitbit/sync', 200, { synced: 14, left: 351 });
  await syncDays('fitbit', TODAY);
  expect(said()).toBe('14 of 365 days loaded. The rest will follow automatically.');
  left();
  faults.answer('POST /api/wellness/fitbit/sync', 200, { synced: 3, rateLimited: true });
  await syncDays('fitbit', TODAY);
  expect(said()).toBe('Synced 3 days (rate limited — try again later for the rest)');
  // One day from Garmin still gets the message with the count and the name. The short form is
  // Fitbit's alone.
  settings.garminSyncRange.set(1);
  await syncDays('garmin', TODAY);
  expect(said()).toBe('Synced 1 day from Garmin');
});

test('a run’s route is stored after somebody has opened it', async () => {
  const { fetchWorkouts, ZvApi } = await start('fitbit');
  const { getRoute } = await import('@/data/api/wellness');
  await fetchWorkouts(TODAY);
  const run = async () => (await ZvApi.getWorkouts('2026-12-08'))[0]!;
  const { gps_data, ...workout } = await run();
  // The list of workouts only tells by `has_gps` that there is a route. The points are missing
  // until `getRoute` has been called.
  expect([workout, gps_data]).toEqual([expect.objectContaining({ has_gps: 1 }), undefined]);
  const route = await getRoute(workout);
  expect(route).toHaveLength(588);
  expect((await run()).gps_data).toEqual(route);
});

test('the wellness screen asks for news at most every quarter of an hour', async () => {
  const { settings, syncOnOpening, lastSync, asked, signIn } = await start(
    'fitbit',
    'garmin',
    'withings',
  );
  // A range of seven days is set to show that syncing on opening ignores it: each provider is
  // asked for one day.
  settings.wellnessSyncRange.set(7);
  await syncOnOpening(TODAY);
  // The second call returns at once, since the first has noted that the day was fetched.
  await syncOnOpening(TODAY);
  expect([asked('fitbit/sync'), asked('garmin/sync'), asked('withings/sync')]).toEqual([
    [{ date: TODAY }],
    [{ from: TODAY, to: TODAY }],
    [{ from: TODAY, to: TODAY }],
  ]);
  // The providers are asked at the same time, so the name of whichever finished last can be any of
  // them.
  expect(get(lastSync)).toEqual({ name: expect.any(String), at: expect.any(Number) });
  expect(localStorage.getItem('zv:wellnessLastSync')).toMatch(/^\d+\|\w+$/);

  // Sixteen minutes are just over the quarter of an hour, so the day is no longer fresh. Fitbit is
  // asked a second time, while Garmin, now on manual, stays at one request.
  vi.setSystemTime(Date.now() + 16 * 60_000);
  onTestFinished(() => void vi.useRealTimers());
  settings.garminSyncMode.set('manual');
  await syncOnOpening(TODAY);
  expect([asked('fitbit/sync').length, asked('garmin/sync').length]).toEqual([2, 1]);

  const { restoreSession } = await import('@/data/account');
  await restoreSession();
  await signIn('ben');
  // The last sync belongs to the person. It must be gone from the store and from `localStorage`
  // when somebody else signs in.
  expect(get(lastSync)).toEqual({ name: '', at: 0 });
  expect(Object.keys(localStorage).filter((key) => /lastSync/i.test(key))).toEqual([]);
});
