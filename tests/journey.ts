import type { Way } from '@/app/runtime/way';
import type { CurrentUser } from '@/domain/records';
import { App, PhoneApp } from './apps';
import { localStorageOf, sessionCookie } from './keepsakes';
import { test as base } from './own-scripts';
import { TestServer, type Contents } from './server';

export { expect } from '@playwright/test';
export { ways } from '@/app/runtime/way';

/** The state of the device and the server before the app opens. */
interface Opening extends Contents {
  /** The user who is signed in; the account is made if it is new. */
  account?: string;
  settings?: Record<string, unknown>;
}

export interface Open {
  (way: Exclude<Way, 'web'>, opening?: Opening): Promise<PhoneApp>;
  (way: Way, opening?: Opening): Promise<App>;
}

interface Fixtures {
  /** The server of this test alone. The test can make it fail. */
  server: TestServer;
  /** Nobody has ever used the server: `test.use({ isNew: true })`. */
  isNew: boolean;
  /**
   * Opens the app in one of its ways of running. Each call is another device, and all share the
   * server.
   */
  open: Open;
}

export const test = base.extend<Fixtures>({
  isNew: [false, { option: true }],
  server: async ({ isNew }, use) => {
    const server = await TestServer.start({ isNew });
    await use(server);
    await server.close();
  },

  open: async ({ server, browser }, use) => {
    const opened: App[] = [];

    async function open(way: Way, opening: Opening = {}): Promise<App> {
      const { account, settings } = opening;
      const person = account ? await server.signUp(account) : server.anybody;
      const user: CurrentUser | undefined = account && (await person.get('/auth/me')).user;
      const token = person.headers.Authorization?.replace('Bearer ', '');
      const { url } = server;
      const localStorage = localStorageOf({ way, server: url, user, settings });

      if (way !== 'phone alone') await server.fill(opening, person);
      if (way === 'web') {
        const cookies = token ? [sessionCookie(token)] : [];
        const storageState = { cookies, origins: [{ origin: url, localStorage }] };
        const context = await browser.newContext({ storageState });
        const app = new App(await context.newPage());
        opened.push(app);
        await app.page.goto(url);
        return app;
      }

      const context = await browser.newContext();
      const app = new PhoneApp(await context.newPage(), server.services);
      opened.push(app);
      await app.switchOn();
      for (const { name, value } of localStorage) app.phone.localStorage.set(name, value);
      if (token) app.phone.secureStorage.put('zv:authToken', token);
      if (way === 'phone alone') app.fill(opening);
      await app.page.goto(app.url);
      return app;
    }

    await use(open as Open);
    for (const app of opened) await app.close();
  },
});
