import { createRequire } from 'node:module';
import { Worker } from 'node:worker_threads';

/** The thread's script is a text, because a released server is a single file. */
const THREAD = `
  const { workerData: { sqlite, from, to } } = require('node:worker_threads');
  const { DatabaseSync } = require(sqlite);
  const database = new DatabaseSync(from, { readOnly: true });
  database.exec('PRAGMA busy_timeout = 5000');
  database.prepare('VACUUM INTO ?').run(to);
  database.close();`;

/** Copies a database in a thread of its own, so that the server goes on answering. */
export function copyDatabase(from: string, to: string): Promise<void> {
  const sqlite = createRequire(import.meta.url).resolve('@photostructure/sqlite');
  const thread = new Worker(THREAD, { eval: true, workerData: { sqlite, from, to } });
  return new Promise((resolve, reject) => {
    thread.once('error', reject);
    thread.once('exit', () => resolve());
  });
}
