/*
 * Checks how settings travel between a device and the server: what is sent, what waits after a
 * failure, and which side wins when both have a value. The start function builds a browser or a
 * phone around the same account, and the app's modules are imported only once that surrounding is
 * complete. A change goes up in a PUT request of its own; what could not be sent waits in the
 * outbox of a browser or in the database of a phone. The outbox is emptied through a separate push
 * request, so tests can block one way and watch the other. Secrets wait too, but their values must
 * stay out of both stores.
 */
import 'fake-indexeddb/auto';
import { IDBFactory } from 'fake-indexeddb';
import { get } from 'svelte/store';
import { expect, onTestFinished, test, vi } from 'vitest';
import { startPhone } from '../../../dev/phone/in-process';
import { openWindowOn } from '../../../dev/phone/window';
import { serve } from '../../../tests/support/serve';

// After some seconds the app would store more for new people by itself.
vi.mock('@/app/settings/upkeep', () => ({ followTimezone() {}, updateOldSettings() {} }));

/** Starts a browser or a phone with Ada's settings, and her account on the server. */
async function start(way: 'web' | 'phone') {
  const server = await serve();
  const ada = await server.signUp('Ada');
  const { user } = await ada.get('/auth/me');
  const { phone } = startPhone();
  openWindowOn(phone);
  if (way === 'web') {
    // Without the bridge the modules imported below take this for a browser, so it has to go
    // before the first import.
    Reflect.deleteProperty(globalThis, 'androidBridge');
    // A new factory gives each browser an empty database, so no outbox entries are left from an
    // earlier test.
    vi.stubGlobal('indexedDB', new IDBFactory());
    const { fetch } = globalThis;
    // The app asks for relative paths, which have no host here. They are resolved against the test
    // server, and Ada's headers stand in for the session that a browser would have. The real fetch
    // was taken beforehand, so the replacement doesn't call itself.
    vi.spyOn(globalThis, 'fetch').mockImplementation((path, options) =>
      fetch(new URL(String(path), server.anybody.url), {
        ...options,
        headers: { ...options?.headers, ...ada.headers },
      }),
    );
  } else {
    localStorage.setItem('zv:nativeMode', 'server');
    localStorage.setItem('zv:serverUrl', server.anybody.url);
  }
  const { setAuthToken } = await import('@/app/runtime');
  const { accountGate, gateKey } = await import('@/app/session');
  const app = await import('@/app/settings');
  const account = await import('.');
  if (way === 'phone') void setAuthToken(ada.headers.Authorization!.slice('Bearer '.length));
  accountGate.set({ state: 'ready', key: gateKey(user.id), error: null });
  const { followChanges } = await import('@/app/settings/stores');
  followChanges();
  account.showAccount(user);
  account.followSettings();
  const { sendWaitingSettings } = await import('./send-settings');
  const offline = await import('@/data/offline');
  // The order matters: first the faults go, then waiting settings are sent to a server that
  // answers, and only then does it stop.
  onTestFinished(async () => {
    server.faults.clear();
    await sendWaitingSettings();
    await server.stop();
  });
  // Counts PUT bodies only, so what the outbox pushes with POST doesn't show up here.
  const writes = () =>
    server.faults.requests.flatMap(({ method, body }) => (method === 'PUT' ? [body] : []));
  return {
    ...app,
    ...account,
    ...offline,
    ada,
    faults: server.faults,
    writes,
    sendWaitingSettings,
  };
}

test('of several quick changes only the last is sent, and device settings never', async () => {
  const { settings, writes, ada } = await start('web');
  for (const unit of ['kJ', 'kcal', 'kJ'] as const) settings.energyUnit.set(unit);
  settings.appearance.set('dark');
  await vi.waitFor(async () => expect(writes()).toHaveLength(1));
  // Compares the whole object, so a stored appearance would fail the test as well.
  expect(await ada.get('/settings')).toEqual({ energyUnit: 'kJ' });
});

test('the server’s settings are taken over, except for device settings and waiting changes', async () => {
  const { settings, loadServerSettings, writeDownSettings, ada } = await start('web');
  const theirs = { weightUnit: 'kg', appearance: 'dark', waterUnit: 'l', timezone: 'UTC' };
  await ada.put('/settings/bulk', { settings: theirs });
  // Marks waterUnit as changed here and not yet sent. Its present value, ml, must therefore
  // outlast the l from the server.
  await writeDownSettings(['waterUnit']);
  await loadServerSettings();
  expect(settings.weightUnit.get()).toBe('kg');
  expect(settings.appearance.get()).toBe('system');
  expect(settings.waterUnit.get()).toBe('ml');
});

test('a key that was lost with its page does not replace the one on the server', async () => {
  const { settings, loadServerSettings, writeDownSettings, flushOutbox, ada } = await start('web');
  await ada.put('/settings/bulk', { settings: { aiApiKey: 'secret' } });
  // What waits is a note that the key has changed, without the key itself, which lives in the
  // page's memory. Once the page has another time origin, that value is gone and the note must not
  // count any more.
  await writeDownSettings(['aiApiKey']);
  // The page has been opened anew since.
  vi.spyOn(performance, 'timeOrigin', 'get').mockReturnValue(1);
  await loadServerSettings();
  expect(settings.aiApiKey.get()).toBe('secret');
  // A flush that still followed the old note would overwrite the server's key, so the server is
  // compared after it.
  expect(await flushOutbox()).toBe(true);
  expect(await ada.get('/settings')).toEqual({ aiApiKey: 'secret' });
});

test('a browser gives up settings that another device has cleared', async () => {
  const { settings, loadServerSettings, ada } = await start('web');
  await ada.put('/settings/bulk', { settings: { timezone: 'UTC', energyUnit: 'kJ' } });
  await loadServerSettings();
  expect(settings.energyUnit.get()).toBe('kJ');
  await ada.del('/settings');
  await loadServerSettings();
  expect(settings.energyUnit.get()).toBe('kcal');
});

const pageIsOld = { error: 'Reload the page.', code: 'server.page_out_of_date' };
// Each row has the status, whether the setting is kept, and the body of the answer. Refusals that
// may pass keep it, among them a 403 whose code says that the page is out of date. A 400 would
// come again, so the setting is given up.
test.each([
  [503, true, {}],
  [429, true, {}],
  [401, true, {}],
  [403, true, pageIsOld],
  [400, false, {}],
])('after a refusal with %i a setting still waits to be sent: %s', async (...refusal) => {
  const [status, isKept, answer] = refusal;
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const { bulkSet, flushOutbox, ada, faults } = await start('web');
  // The fault stays for the whole test but covers the bulk request alone. So kept settings can
  // still reach the server through the push of flushOutbox, and after a 400 nothing arrives.
  faults.answer('PUT /api/settings/bulk', status, answer);
  const synced = { energyUnit: 'kJ', aiApiKey: 'secret' };
  // setupComplete belongs to the device, so it is missing from what the server is expected to
  // have.
  await bulkSet({ ...synced, setupComplete: true });
  expect(await flushOutbox()).toBe(true);
  expect(await ada.get('/settings')).toEqual(isKept ? synced : {});
});

test('a setting that changes during a request is noted at once, but no secret is', async () => {
  const { settings, queuedSettings, ada, faults, writes } = await start('web');
  const { openOfflineDb } = await import('@/data/offline/database');
  const release = faults.hold('PUT /api/settings');
  settings.energyUnit.set('kJ');
  await vi.waitFor(() => expect(writes()).toHaveLength(1));
  settings.energyUnit.set('kcal');
  settings.aiApiKey.set('secret');
  // The first energyUnit is the kJ whose request is being held, the second is the kcal chosen
  // since. The new change gets its own entry, so the end of the held request can't remove it.
  await vi.waitFor(async () =>
    expect(await queuedSettings()).toEqual(['energyUnit', 'energyUnit', 'aiApiKey']),
  );
  const db = await openOfflineDb();
  const kept = await db.read(['outbox'], (turn) => turn.objectStore('outbox').getAll());
  expect(JSON.stringify(kept)).not.toContain('secret');
  release();
  const there = { energyUnit: 'kcal', aiApiKey: 'secret' };
  await vi.waitFor(async () => expect(await ada.get('/settings')).toEqual(there));
  await vi.waitFor(async () => expect(await queuedSettings()).toEqual([]));
});

test('an older value on a slow way up does not replace the one that was chosen since', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const { settings, sendWaitingSettings, flushOutbox, ada, faults } = await start('web');
  // The failed request leaves kJ in the outbox, so that the push below has an old value to carry.
  const heal = faults.answer('PUT /api/settings', 503, {});
  settings.energyUnit.set('kJ');
  await sendWaitingSettings();
  heal();
  faults.delay('POST /api/sync/push', 1000, 1);
  const push = flushOutbox();
  // The push has to be on its way with kJ before kcal is chosen, or it could pick up the new
  // value. Delayed by a second, kJ then arrives after kcal and must not win.
  await vi.waitFor(() => expect(faults.requests.at(-1)!.path).toBe('/api/sync/push'));
  settings.energyUnit.set('kcal');
  await sendWaitingSettings();
  await push;
  await vi.waitFor(async () => expect(await flushOutbox()).toBe(true));
  expect(await ada.get('/settings')).toMatchObject({ energyUnit: 'kcal' });
});

test('a phone remembers unsent settings, and no secret is in its database', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const { settings, loadServerSettings, sendWaitingSettings, ada, faults } = await start('phone');
  const { dbGetPendingSettings } = await import('@/db');
  const pending = async () =>
    Object.fromEntries((await dbGetPendingSettings()).map(({ key, value }) => [key, value]));
  await ada.put('/settings/bulk', { settings: { weightUnit: 'lb', timezone: 'UTC' } });

  const heal = faults.answer('PUT /api/settings', 503, {});
  settings.weightUnit.set('st');
  settings.aiApiKey.set('secret');
  // Values are kept as JSON text, so st has quotes of its own. For the key the database holds
  // null: it notes the change but not the secret.
  await vi.waitFor(async () =>
    expect(await pending()).toEqual({ weightUnit: '"st"', aiApiKey: 'null' }),
  );
  await sendWaitingSettings();
  await loadServerSettings();
  // The server has lb, but a change that still waits here goes first.
  expect(settings.weightUnit.get()).toBe('st');
  expect(Object.keys(await pending())).toHaveLength(2);

  heal();
  settings.aiApiKey.set('another');
  await sendWaitingSettings();
  // This sending brings up the key that was set since. The weight stays noted in the database, so
  // the server still has lb.
  expect(await ada.get('/settings')).toMatchObject({ weightUnit: 'lb', aiApiKey: 'another' });
  expect(await pending()).toEqual({ weightUnit: '"st"' });
});

test.each([
  ['a new phone doesn’t ask anybody outside for newer versions', false],
  ['a phone that was set up before people were asked goes on looking for them', true],
])('%s', async (_, isOld) => {
  const { setSetting, loadServerSettings } = await start('phone');
  // Has to be set before migrateAutoCheck runs, because it is what tells a phone that was set up
  // earlier from a new one.
  if (isOld) setSetting('setupComplete', true);
  await loadServerSettings();
  const { getAutoCheck, migrateAutoCheck, showOffNotice } =
    await import('@/app/updates/stored-state');
  const { checksAreOff } = await import('@/app/updates');
  migrateAutoCheck();
  showOffNotice();
  // The second value is false in both rows: even where the automatic check is off, showOffNotice
  // leaves checksAreOff unset.
  expect([getAutoCheck(), get(checksAreOff)]).toEqual([isOld, false]);
});
