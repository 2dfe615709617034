import { get } from 'svelte/store';
import { expect, onTestFinished, test, vi } from 'vitest';
import type { ReadingSource } from '@/domain/readings';
import { startBrowser } from '../../../tests/support/signed-in';
import { allow } from '../../../tests/support/wear';

const TODAY = '2026-12-10';

async function start(...linked: ReadingSource[]) {
  const browser = await startBrowser();
  for (const source of linked) await allow(browser.ann, source);
  const wellness = await import('.');
  const { settings } = await import('@/app/settings');
  const { toasts } = await import('@/app/notices');
  onTestFinished(wellness.followLinks());
  await vi.waitFor(() => expect(get(wellness.links).withings.status).toBeTruthy());
  return {
    ...browser,
    ...wellness,
    settings,
    link: (source: ReadingSource) => get(wellness.links)[source],
    said: () => get(toasts).at(-1)?.message,
    asked: (path: string) =>
      browser.faults.requests.flatMap((one) =>
        one.path === `/api/wellness/${path}` ? [one.body] : [],
      ),
  };
}

test('what the server says after a disconnect counts', async () => {
  const { disconnect, link, faults } = await start('fitbit', 'garmin');
  expect(link('fitbit')).toMatchObject({ status: { connected: true }, isOlder: false, doing: [] });
  const heal = faults.answer('DELETE /api/wellness/*', 503, { error: 'Not now.' });
  await expect(disconnect('fitbit')).rejects.toThrow('Not now.');
  expect(link('fitbit')).toMatchObject({ status: { connected: true }, doing: [] });
  heal();
  // The older way may be gone from a server.
  faults.answer('DELETE /api/wellness/fitbit/disconnect', 404, { error: 'There is nothing here.' });
  await disconnect('fitbit');
  expect(link('fitbit').status).toMatchObject({ connected: false, configured: true });
  expect(link('garmin').status).toMatchObject({ connected: true });
});

test('whoever comes back from the page of a provider sees what came of it', async () => {
  const { ann, link } = await start();
  await allow(ann, 'garmin');
  expect(link('garmin').status).toMatchObject({ connected: false });
  dispatchEvent(Object.assign(new Event('pageshow'), { persisted: true }));
  await vi.waitFor(() => expect(link('garmin').status).toMatchObject({ connected: true }));
});

test('access that was taken away shows with the sync that fails', async () => {
  const { ann, syncToday, syncDays, link, said } = await start('withings');
  expect(await syncToday('withings', TODAY)).toBe(0);
  await ann.send('POST', '/wellness/withings/consent');
  await expect(syncToday('withings', TODAY)).rejects.toThrow('revoked');
  expect(link('withings').status).toMatchObject({ connected: false, configured: true });
  await syncDays('withings', TODAY);
  expect(said()).toBe('Withings disconnected — reconnect in Settings → Wellness');
});

test('credentials that are saved are saved, whatever the server says next', async () => {
  const { configure, link, faults, ann } = await start();
  faults.answer('GET /api/wellness/garmin/status', 500, { error: 'Not now.' });
  await configure('garmin', { id: 'key', secret: 'secret', redirectUri: '' });
  expect(link('garmin').status).toEqual({ connected: false });
  faults.clear();
  // An empty secret leaves the one that is there.
  await configure('garmin', { id: 'other', secret: '', redirectUri: 'https://food.example.org' });
  expect(link('garmin').status).toMatchObject({ configured: true });
  expect(await ann.get('/wellness/garmin/config')).toEqual({
    consumer_key: 'other',
    redirect_uri: 'https://food.example.org',
  });
});

test('a sync fetches as many days as were chosen', async () => {
  const { settings, syncDays, asked, said } = await start('fitbit', 'garmin');
  await syncDays('fitbit', TODAY);
  expect(said()).toBe('Synced 7 days');
  settings.wellnessSyncRange.set(1);
  await syncDays('fitbit', TODAY);
  expect(said()).toBe('Synced');
  settings.wellnessSyncRange.set(365);
  await syncDays('fitbit', TODAY);
  expect(said()).toMatch(/^Synced 1\d\d days \(rate limited — try again later for the rest\)$/);
  expect(asked('fitbit/sync')).toEqual([
    { from: '2026-12-04', to: TODAY },
    { date: TODAY },
    { from: '2025-12-11', to: TODAY },
  ]);
  settings.wellnessSyncRange.set(1);
  await syncDays('fitbit', '2025-11-01');
  expect(said()).toMatch(/^Synced 0 days \(rate limited/);
  settings.garminSyncRange.set(1);
  await syncDays('garmin', TODAY);
  expect(said()).toBe('Synced 1 day from Garmin');
});

test('a run has its route once somebody has asked for it', async () => {
  const { fetchWorkouts, ZvApi } = await start('fitbit');
  const { getRoute } = await import('@/data/api/wellness');
  await fetchWorkouts(TODAY);
  const run = async () => (await ZvApi.getWorkouts('2026-12-08'))[0]!;
  const { gps_data, ...workout } = await run();
  expect([workout, gps_data]).toEqual([expect.objectContaining({ has_gps: 1 }), undefined]);
  const route = await getRoute(workout);
  expect(route).toHaveLength(600);
  expect((await run()).gps_data).toEqual(route);
});

test('opened again within a quarter of an hour, the screen asks nobody', async () => {
  const { settings, syncOnOpening, lastSync, asked, signIn } = await start(
    'fitbit',
    'garmin',
    'withings',
  );
  settings.wellnessSyncRange.set(7);
  await syncOnOpening(TODAY);
  await syncOnOpening(TODAY);
  expect([asked('fitbit/sync'), asked('garmin/sync'), asked('withings/sync')]).toEqual([
    [{ date: TODAY }],
    [{ from: TODAY, to: TODAY }],
    [],
  ]);
  expect(get(lastSync)).toEqual({ name: 'Garmin', at: expect.any(Number) });
  expect(localStorage.getItem('zv:wellnessLastSync')).toMatch(/^\d+\|Garmin$/);

  vi.setSystemTime(Date.now() + 16 * 60_000);
  onTestFinished(() => void vi.useRealTimers());
  settings.garminSyncMode.set('manual');
  await syncOnOpening(TODAY);
  expect([asked('fitbit/sync').length, asked('garmin/sync').length]).toEqual([2, 1]);

  const { openSession } = await import('@/data/account');
  await openSession();
  await signIn('ben');
  expect(get(lastSync)).toEqual({ name: '', at: 0 });
  expect(Object.keys(localStorage).filter((key) => /lastSync/i.test(key))).toEqual([]);
});
