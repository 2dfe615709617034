import { Hono } from 'hono';
import { page } from '../page';
import type { Database } from './database';
import { health } from './routes/health';

export interface Context {
  database: Database;
  /** Where the database and the uploads lie. */
  folder: string;
  /** The built page. */
  dist: string;
}

/** The server as the client sees it: JSON under `/api`, errors as `{error}`, the page for all else. */
export function createApp(context: Context): Hono {
  const app = new Hono();
  app.route('/api/health', health(context));
  app.all('/api/*', (c) => c.json({ error: 'There is nothing here.' }, 404));
  app.route('/', page(context.dist, 'window.__ZV_CONFIG__={basePath:""}'));
  app.onError((error, c) => {
    console.error(error);
    return c.json({ error: 'The server failed.' }, 500);
  });
  return app;
}
