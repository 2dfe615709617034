import { join } from 'node:path';
import { keepDatabasesIn } from '../browser/indexed-db';
import { runOn } from '../phone/globals';
import type { Phone } from '../phone/phone';

/** Where a browser has its page from, and the cookie that it got with it. */
export interface Site {
  server: string;
  cookie: string;
}

/** Makes a browser of what would be a phone. */
export async function runInBrowser(device: Phone, { server, cookie }: Site): Promise<void> {
  runOn(device);
  Reflect.deleteProperty(globalThis, 'androidBridge');
  await keepDatabasesIn(join(device.folder, 'databases'));
  const { fetch } = globalThis;
  globalThis.fetch = (path, options) =>
    fetch(new URL(String(path), server), { ...options, headers: { ...options?.headers, cookie } });
}
