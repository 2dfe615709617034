import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { RECORD_TYPES } from '@/data/sources/health-connect/record-types';
import { localDateStr } from '@/domain/dates';
import { MINUTE } from '@/domain/lengths-of-time';
import { pause } from '@/platform/pause';
import type { Phone } from '../dev/phone/phone';
import { servePhone } from '../dev/phone/serve';
import { sample } from '../tools/sample';
import type { Figure } from './figure';
import { newPhone, withServer } from './slow-phone';

/** Counts the bytes of all calls of the phone's plugins, and of their answers, from now on. */
function countBytes(phone: Phone): () => number {
  let bytes = 0;
  const call = phone.call.bind(phone);
  phone.call = (asked, answer) => {
    bytes += JSON.stringify(asked).length;
    return call(asked, (json) => {
      bytes += json.length;
      answer(json);
    });
  };
  return () => bytes;
}

/** A phone that lies open on the table syncs twice a minute, and must not get warm. */
const idle = (what: string, settings: object): Figure => ({
  what: `A minute of an idle phone${what}, over the bridge to its plugins`,
  beside: 'what it may use',
  unit: 'kB',
  atMost: 1,
  measure: () =>
    withServer(sample(localDateStr(new Date())), async ({ url, services }, browser) => {
      const folder = mkdtempSync(join(tmpdir(), 'zelvora-phone-'));
      const served = await servePhone(folder, 0, services);
      const { phone } = served;
      const context = await newPhone(browser);
      try {
        phone.healthConnect.grant(...Object.keys(RECORD_TYPES));
        // This loads modules of the app, which other figures have to load on their phone.
        const { localStorageOf } = await import('../tests/keepsakes');
        const way = 'phone with server';
        for (const { name, value } of localStorageOf({
          way,
          server: url,
          user: undefined,
          settings: { ...settings },
        }))
          phone.localStorage.set(name, value);
        const page = await context.newPage();
        await page.goto(served.url);
        // By then the first syncs have brought everything.
        await pause(MINUTE);
        const bytes = countBytes(phone);
        await pause(MINUTE);
        return { value: bytes() / 1000, baseline: 50 };
      } finally {
        await context.close();
        await served.close();
        rmSync(folder, { recursive: true });
      }
    }),
});

export const idling: Figure[] = [
  idle('', {}),
  idle(' with Health Connect', { wellnessEnabled: true, healthConnectEnabled: true }),
];
