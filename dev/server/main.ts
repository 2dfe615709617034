import { listenOrExit } from '../listen';
import { builtPage } from '../page';
import { createApp } from './app';
import { openDatabase } from './database';

const folder = process.env.DATA_DIR ?? 'data';
const app = createApp({ database: openDatabase(folder), folder, dist: builtPage() });
const { url } = await listenOrExit(
  app,
  Number(process.env.PORT ?? 4280),
  process.env.HOST ?? '127.0.0.1',
);
console.log(`Zelvora is on ${url}`);
