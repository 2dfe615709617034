/*
 * Starts the program: it checks the environment, opens the database, builds the app and listens,
 * in this order. A step that fails ends the program with one sentence. The app uses the database
 * until the server has closed, and only then is it closed.
 */
import { endWhenAsked, listenOrExit, orExit } from './listen';
import { addressesAt } from './addresses';
import { builtPage } from './page';
import { createApp } from './app';
import type { ServerOptions } from './context';
import { closeDatabase, openDatabase } from './database';
import { checkEnvironment } from './environment';

// DEPLOY.md has a table of every setting that the environment may hold.
const { env } = process;
await orExit(checkEnvironment());
// These faults are loaded only if a test asks for them.
const testing = env.ZELVORA_FAULTS === '1' ? await import('../tests/support/faults') : undefined;
const folder = env.DATA_DIR ?? 'data';
/**
 * Being `async` turns an error thrown while opening into a rejection, which `orExit` can report.
 * `begin` does the same for `createApp`.
 */
const open = async () => openDatabase(folder);
const database = await orExit(open());
const begin = async (options: ServerOptions) => createApp(options);
const starting = begin({
  database,
  folder,
  dist: builtPage(),
  basePath: env.BASE_PATH,
  services: env.SERVICES_URL ? addressesAt(env.SERVICES_URL) : undefined,
  keepsTime: true,
  faults: testing && new testing.Faults(),
});
const app = await orExit(starting);
const listening = await listenOrExit(app, Number(env.PORT ?? 4280), env.HOST ?? '127.0.0.1');
endWhenAsked(listening, () => closeDatabase(database));
console.log(`Zelvora is on ${listening.url}`);
