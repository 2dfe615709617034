import type { OpenedSession } from '@/data/api/account';
import { runInBrowser, type Site } from './browser';
import { runOn } from '../../dev/phone/globals';
import { Phone } from '../../dev/phone/phone';
import { openWindowOn } from '../../dev/phone/window';
import { layLine, type LineTrouble } from './line';

/**
 * This program is one device with a person at it. It runs in a process of its own, from the start
 * of the app until it is killed.
 */
export interface DeviceStart {
  /** The folder with the device's data. */
  folder: string;
  /** In milliseconds. The device's clock is ahead by this. */
  ahead: number;
  /** Only a browser has this. */
  site?: Site;
}
const { folder, site, ...start }: DeviceStart = JSON.parse(process.argv[2]!);
let { ahead } = start;
let passed = 0;

const RealDate = Date;
globalThis.Date = class extends RealDate {
  constructor(...values: []) {
    super(...((values.length ? values : [RealDate.now() + ahead + passed]) as []));
  }
  static override now = () => RealDate.now() + ahead + passed;
} as DateConstructor;
const sinceStart = performance.now.bind(performance);
performance.now = () => sinceStart() + passed;

const phone = new Phone(folder);
if (site) await runInBrowser(phone, site);
else runOn(phone);
openWindowOn(phone);
const trouble = layLine(phone);

const [{ acts, whenSaved }, { view }, { open }] = await Promise.all([
  import('./person'),
  import('./view'),
  site ? import('./web-app') : import('./phone-app'),
]);
const { sync, enter } = await open();

const orders = {
  ...acts,
  view,
  async sync() {
    await whenSaved();
    return sync();
  },
  /** Signs in again, with a session that the server has just opened. */
  async enter(session: OpenedSession) {
    if (site) site.cookie = `zv_token=${session.token}`;
    await enter(session);
  },
  connect: async (online: boolean) => phone.network.turn(online),
  meet: async (more: Partial<LineTrouble>) => void Object.assign(trouble, more),
  setClock: async (next: number) => void (ahead = next),
  /** Sets the device's clock forward. */
  wait: async (milliseconds: number) => void (passed += milliseconds),
};
export type Orders = typeof orders;
export type Order = keyof Orders;

process.on('disconnect', () => process.exit());
process.on('message', async ([id, name, ...values]: [number, Order, ...never[]]) => {
  try {
    process.send!([id, await Reflect.apply(orders[name], undefined, values)]);
  } catch (error) {
    process.send!([id, undefined, (error as Error).stack]);
  }
});
process.send!('ready');
