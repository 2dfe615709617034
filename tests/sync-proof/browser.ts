import { join } from 'node:path';
import { keepDatabasesIn } from '../support/indexed-db';
import { pictures } from '../support/pictures';
import { runOn } from '../../dev/phone/globals';
import type { Phone } from '../../dev/phone/phone';

/** Where a browser has its page from, and the cookie that it got with it. */
export interface Site {
  server: string;
  cookie: string;
}

/** Makes a browser of what would be a phone. */
export async function runInBrowser(device: Phone, site: Site): Promise<void> {
  runOn(device);
  Object.assign(globalThis, pictures);
  Reflect.deleteProperty(globalThis, 'androidBridge');
  await keepDatabasesIn(join(device.folder, 'databases'));
  const { fetch } = globalThis;
  globalThis.fetch = (path, options) =>
    fetch(new URL(String(path), site.server), {
      ...options,
      headers: { ...options?.headers, cookie: site.cookie },
    });
}
