import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { DatabaseSync } from '@photostructure/sqlite';
import type { Page } from '@playwright/test';
import type { Services } from '@/domain/services';
import { schema } from '@/db/schema';
import { servePhone, type ServedPhone } from '../dev/phone/serve';
import type { Contents } from './server';

/** The app as a person has it in front of them. */
export class App {
  constructor(readonly page: Page) {}

  async goOffline(): Promise<void> {
    await this.page.context().setOffline(true);
  }
  async goOnline(): Promise<void> {
    await this.page.context().setOffline(false);
  }
  async reload(): Promise<void> {
    await this.page.reload();
  }
  async close(): Promise<void> {
    await this.page.context().close();
  }
}

/** The app on a phone, with what only a phone has. */
export class PhoneApp extends App {
  readonly #folder = mkdtempSync(join(tmpdir(), 'zelvora-phone-'));
  #served?: ServedPhone;

  constructor(
    page: Page,
    readonly services: Services,
  ) {
    super(page);
  }

  /** The phone that is on at the moment. After `kill` and `start` it is another one. */
  get phone() {
    return this.#served!.phone;
  }
  get url() {
    return this.#served!.url;
  }

  /** Switches the phone on. The app isn't open yet. */
  async switchOn(): Promise<void> {
    const port = this.#served && Number(new URL(this.url).port);
    this.#served = await servePhone(this.#folder, port, this.services);
  }

  /** Kills the app, as the system does it. Nothing that is under way is finished. */
  async kill(): Promise<void> {
    await this.#served!.close();
    await this.page.goto('about:blank');
  }

  /** Opens the app after it was killed. `link` is a link that opens it. */
  async start(link?: string): Promise<void> {
    await this.switchOn();
    if (link) this.openLink(link);
    await this.page.goto(this.url);
  }

  /**
   * Takes only the network away. The browser's own switch would also cut the page off from the
   * phone's database.
   */
  override async goOffline(): Promise<void> {
    await this.page.context().route(this.#isOutside, (route) => route.abort());
    this.phone.network.turn(false);
  }
  override async goOnline(): Promise<void> {
    await this.page.context().unroute(this.#isOutside);
    this.phone.network.turn(true);
  }
  readonly #isOutside = ({ origin }: URL) => origin !== this.url;

  pause(): void {
    this.phone.app.pause();
  }
  resume(): void {
    this.phone.app.resume();
  }
  openLink(url: string): void {
    this.phone.app.openLink(url);
  }
  async pressBack(): Promise<void> {
    this.phone.app.pressBack(await this.page.evaluate(() => navigation.canGoBack));
  }

  /** Reads the phone's database, also while the phone is off. */
  query<Row>(statement: string, ...values: (string | number | null)[]): Row[] {
    return this.#inDatabase((database) => database.prepare(statement).all(...values)) as Row[];
  }

  /**
   * Fills the phone's database as the app would have done it. The app must not have opened it yet.
   */
  fill({ foods = [], days = [] }: Contents): void {
    this.#inDatabase((database) => {
      database.exec(schema);
      const add = (table: string, record: object) => {
        const values = Object.entries({ ...record, sync_status: 'pending' }).filter(
          ([, value]) => value !== undefined,
        );
        const columns = values.map(([name]) => name).join(', ');
        database
          .prepare(`INSERT INTO ${table} (${columns}) VALUES (${values.map(() => '?').join(', ')})`)
          .run(...values.map(([, value]) => (isJson(value) ? JSON.stringify(value) : value)));
      };
      for (const { imgUrl, categories, ...food } of foods)
        add('foods', { ...food, img_url: imgUrl, category: categories?.[0] });
      for (const day of days) add('diary', day);
    });
  }

  override async close(): Promise<void> {
    await super.close();
    await this.#served?.close();
    rmSync(this.#folder, { recursive: true });
  }

  #inDatabase<Result>(work: (database: InstanceType<typeof DatabaseSync>) => Result): Result {
    const database = new DatabaseSync(this.phone.sqlite.file('zelvora_local'));
    try {
      return work(database);
    } finally {
      database.close();
    }
  }
}

const isJson = (value: unknown) => typeof value === 'object' && value !== null;
