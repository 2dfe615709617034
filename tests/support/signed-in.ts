/*
 * Sets up one test as a browser page that talks to a running test server: `startBrowser` starts
 * the server, replaces browser globals, and only then imports the app's modules. Page requests
 * pass through a replaced `fetch`, which adds the headers of whoever signed in last. Hooks remove
 * the stubs and stop the server when the test finishes.
 */
import 'fake-indexeddb/auto';
import { IDBFactory } from 'fake-indexeddb';
import { onTestFinished, vi } from 'vitest';
import type { CurrentUser } from '@/domain/records';
import { startPhone } from '../../dev/phone/in-process';
import { openWindow } from '../../dev/phone/window';
import { pictures } from './pictures';
import { serve, type Client } from './serve';

/** Makes this process a browser in which Ann is signed in. */
export async function startBrowser() {
  const server = await serve();
  startPhone();
  Reflect.deleteProperty(globalThis, 'androidBridge');
  const change = openWindow({ online: true, visible: true });
  const connect = (online: boolean) => change({ online, visible: true });
  vi.stubGlobal('indexedDB', new IDBFactory());
  for (const [name, reader] of Object.entries(pictures)) vi.stubGlobal(name, reader);
  vi.stubGlobal('__ZV_CONFIG__', { services: server.services });
  let session: Client;
  // Kept from before the spy, so that the replacement can call the real `fetch` and not itself.
  const { fetch } = globalThis;
  vi.spyOn(globalThis, 'fetch').mockImplementation(async (path, options) => {
    const isPage = String(path).startsWith('/');
    if (!isPage) return fetch(path, options);
    // Browsers reject with a TypeError when there is no network. Addresses that don't start with
    // '/' have already gone through, even after `connect(false)`.
    if (!navigator.onLine) throw new TypeError('Failed to fetch');
    const headers = { Origin: server.anybody.url, ...options?.headers, ...session.headers };
    return fetch(server.anybody.url + path, { ...options, headers });
  });
  onTestFinished(async () => {
    vi.unstubAllGlobals();
    server.faults.clear();
    await server.stop();
  });

  const { currentUser, keepAccount, showPerson } = await import('@/app/session');
  // Otherwise this page's last requests would reach the server of the next test.
  onTestFinished(() => currentUser.set(null));
  // Later page requests go out as this person, because the replaced `fetch` reads `session` at
  // each call.
  async function signIn(name: string): Promise<Client> {
    session = await server.signUp(name);
    const { user }: { user: CurrentUser } = await session.get('/auth/me');
    keepAccount(user);
    showPerson(user);
    return session;
  }
  const ann = await signIn('ann');
  const { faults, services } = server;
  const requests = (name: string) =>
    faults.requests.filter(({ method, path, status }) => status && `${method} ${path}` === name);
  const { ZvApi } = await import('@/data/api');
  return {
    ann,
    signIn,
    connect,
    faults,
    services,
    requests,
    ZvApi,
    ...(await import('@/day')),
    ...(await import('@/data/offline')),
  };
}
