import { join } from 'node:path';
import { keepDatabasesIn } from '../support/indexed-db';
import { pictures } from '../support/pictures';
import { runOn } from '../../dev/phone/globals';
import type { Phone } from '../../dev/phone/phone';

/** The server from which a browser has its page, and the cookie that it got there. */
export interface Site {
  server: string;
  cookie: string;
}

/** Turns this process, which would be a phone, into a browser. */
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
