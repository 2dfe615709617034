import type { OpenedSession } from '@/data/api/account';
import { openTab, runInBrowser, type Site } from './browser';
import { runOn } from '../../dev/phone/globals';
import { Phone } from '../../dev/phone/phone';
import { openWindowOn } from '../../dev/phone/window';
import { layLine, type LineTrouble } from './line';
import type { Asked, ActName } from './person';
import { runPage, type Page } from './run-page';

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
else {
  runOn(phone);
  openWindowOn(phone);
}
const trouble = layLine(phone);

async function open() {
  const { page, close } = site ? openTab(phone) : { page: runPage(), close() {} };
  return { ...page, ...(await page.open()), close };
}
/** A browser has two, a phone one. */
const tabs = [await open()];
if (site) tabs.push(await open());

const orders = {
  view: async (tab = 0) => tabs[tab]!.view(),
  async sync() {
    const runs = tabs.map(async ({ whenSaved, sync }) => {
      await whenSaved();
      return sync();
    });
    const results = await Promise.all(runs);
    return results.find(({ ok }) => !ok) ?? results[0]!;
  },
  /** Signs in again, with a session that the server has just opened. */
  async enter(session: OpenedSession) {
    if (site) site.cookie = `zv_token=${session.token}`;
    for (const { enter } of tabs) await enter(session);
  },
  /** Closes a tab in the middle of its work. */
  closeTab: async (tab: number) => tabs[tab]!.close(),
  openTab: async (tab: number) => void (tabs[tab] = await open()),
  connect: async (online: boolean) => phone.network.turn(online),
  meet: async (more: Partial<LineTrouble>) => void Object.assign(trouble, more),
  setClock: async (next: number) => void (ahead = next),
  /** Sets the device's clock forward. */
  wait: async (milliseconds: number) => void (passed += milliseconds),
};
export type Orders = typeof orders & Page['acts'];
export type Order = keyof Orders;

const act = (name: ActName, asked: Asked) => tabs[asked.tab ?? 0]!.acts[name](asked);

process.on('disconnect', () => process.exit());
process.on('message', async ([id, name, ...values]: [number, Order, ...never[]]) => {
  try {
    const work =
      name in orders ? orders[name as keyof typeof orders] : act.bind(null, name as ActName);
    process.send!([id, await Reflect.apply(work, undefined, values)]);
  } catch (error) {
    process.send!([id, undefined, (error as Error).stack]);
  }
});
process.send!('ready');
