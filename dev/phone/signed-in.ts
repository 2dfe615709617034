/*
 * Sets up a server, a laptop signed up on it and a phone whose storage is filled before the app's
 * modules open. `open` loads the token, sets the account gate to ready and returns the database
 * and sync modules; `restart` runs it again on the same storage. Cleanup is registered with the
 * running test, so this has to be called from within one.
 */
import { expect, onTestFinished, vi } from 'vitest';
import { serve } from '../../tests/support/serve';
import { startPhone } from './in-process';
import { openWindowOn } from './window';

/**
 * Starts a phone and a laptop on which the same person is signed in. `restart` returns the app's
 * modules, imported again.
 */
export async function startSignedIn() {
  const server = await serve();
  const laptop = await server.signUp('ann');
  const { user } = await laptop.get('/auth/me');
  const device = startPhone();
  for (const level of ['log', 'warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue();
  const { localStorageOf } = await import('../../tests/keepsakes');
  const person = { way: 'phone with server', server: server.anybody.url, user } as const;
  for (const { name, value } of localStorageOf(person)) localStorage.setItem(name, value);
  const token = laptop.headers.Authorization!.replace('Bearer ', '');
  device.phone.secureStorage.put('zv:authToken', token);

  async function open() {
    openWindowOn(device.phone);
    const { loadAuthToken } = await import('@/app/runtime');
    const { accountGate, gateKey } = await import('@/app/session');
    await loadAuthToken();
    accountGate.set({ state: 'ready', key: gateKey(user.id), error: null });
    const sync = await import('@/data/sync');
    const db = await import('@/db');
    // `stop` is declared below, which works because `open` first runs in the return statement.
    // Each opening points it at the sync just imported.
    stop = sync.stopSync;
    return { db, ...sync };
  }
  let stop = async () => {};
  onTestFinished(async () => {
    server.faults.clear();
    // Sync ends before its server does, so it isn't left asking one that has gone.
    await stop();
    await server.stop();
  });

  const { faults, folder, comeBack, signUp } = server;
  const asked = (path: string) => faults.requests.filter((one) => one.path.startsWith(path));
  const soon = (path: string, count = 1) =>
    vi.waitFor(() => expect(asked(path).length).toBeGreaterThanOrEqual(count));
  async function restart() {
    await stop();
    device.restart();
    return open();
  }
  return {
    laptop,
    faults,
    folder,
    comeBack,
    signUp,
    asked,
    soon,
    phone: device.phone,
    restart,
    ...(await open()),
  };
}
