import { join } from 'node:path';
import { keepDatabasesIn } from '../support/indexed-db';
import { runOn } from '../../dev/phone/globals';
import type { Phone } from '../../dev/phone/phone';

/** Where a browser has its page from, and the cookie that it got with it. */
export interface Site {
  server: string;
  cookie: string;
}

/** As much of a browser as it takes to keep a picture that has no connection. */
const pictures = {
  FileReader: class {
    result = '';
    onload = () => {};
    async readAsDataURL(file: File) {
      this.result = `data:${file.type};base64,${Buffer.from(await file.arrayBuffer()).toString('base64')}`;
      this.onload();
    }
  },
  Image: class {
    decode = async () => {};
  },
};

/** Makes a browser of what would be a phone. */
export async function runInBrowser(device: Phone, { server, cookie }: Site): Promise<void> {
  runOn(device);
  Object.assign(globalThis, pictures);
  Reflect.deleteProperty(globalThis, 'androidBridge');
  await keepDatabasesIn(join(device.folder, 'databases'));
  const { fetch } = globalThis;
  globalThis.fetch = (path, options) =>
    fetch(new URL(String(path), server), { ...options, headers: { ...options?.headers, cookie } });
}
