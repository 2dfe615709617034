/*
 * Drives a simulated device from the test's side. A `Device` owns a temporary folder and a child
 * process that runs the app on it; the factories fill the folder with a signed-in person's data
 * before the first start. Orders go out over IPC with a number, and the answer with the same
 * number settles the promise in `#waiting`. The folder outlives the process, so `start` after
 * `kill` goes on with the data written so far, until `throwAway` removes it.
 */
import { fork, type ChildProcess } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { deserialize } from 'node:v8';
import type { CurrentUser } from '@/domain/records';
import { localStorageOf } from '../keepsakes';
import { Phone } from '../../dev/phone/phone';
import type { Client } from '../support/serve';
import type { Site } from './browser';
import type { Order, Orders, DeviceStart } from './device';

type Answer<Name extends Order> = Awaited<ReturnType<Orders[Name]>>;

const tokenOf = ({ headers }: Client) => headers.Authorization!.replace('Bearer ', '');

/** A device that somebody holds in their hand. */
export class Device {
  readonly #folder = mkdtempSync(join(tmpdir(), 'zelvora-device-'));
  readonly #waiting = new Map<
    number,
    { resolve: (answer: never) => void; reject: (error: Error) => void }
  >();
  #app?: ChildProcess;
  #asked = 0;

  private constructor(
    readonly name: string,
    readonly program: string,
    /** In milliseconds. The device's clock is ahead by this. */
    private ahead: number,
    readonly site?: Site,
  ) {}

  /** Returns a phone on which somebody is signed in. The app isn't open yet. */
  static async phone(name: string, program: string, person: Client, ahead = 0): Promise<Device> {
    const device = new Device(name, program, ahead);
    const { user }: { user: CurrentUser } = await person.get('/auth/me');
    const server = person.url;
    const phone = new Phone(device.#folder);
    for (const { name, value } of localStorageOf({ way: 'phone with server', server, user }))
      phone.localStorage.set(name, value);
    phone.secureStorage.put('zv:authToken', tokenOf(person));
    phone.close();
    await device.start();
    return device;
  }

  /** Signs somebody in after the server has asked for it. */
  async signIn(person: Client): Promise<void> {
    const { user }: { user: CurrentUser } = await person.get('/auth/me');
    const token = tokenOf(person);
    // The running app gets its cookie through the order below; this copy is for later starts.
    if (this.site) this.site.cookie = `zv_token=${token}`;
    await this.do('enter', { user, token });
  }

  /** Returns a browser in which somebody is signed in. The page isn't open yet. */
  static async browser(name: string, program: string, person: Client, ahead = 0): Promise<Device> {
    // 'Bearer abc' becomes 'zv_token=abc', the form in which the browser's requests carry the
    // session.
    const cookie = person.headers.Authorization!.replace('Bearer ', 'zv_token=');
    const device = new Device(name, program, ahead, { server: person.url, cookie });
    const { user }: { user: CurrentUser } = await person.get('/auth/me');
    const browser = new Phone(device.#folder);
    for (const { name, value } of localStorageOf({ way: 'web', server: person.url, user }))
      browser.localStorage.set(name, value);
    browser.close();
    await device.start();
    return device;
  }

  async start(): Promise<void> {
    const start: DeviceStart = { folder: this.#folder, ahead: this.ahead, site: this.site };
    const app = fork(this.program, [JSON.stringify(start)], {
      execArgv: [],
      serialization: 'advanced',
      stdio: ['ignore', 'ignore', 'pipe', 'ipc'],
    });
    this.#app = app;
    let said = '';
    // Only the last 3000 characters are kept, for the message about a crash.
    app.stderr!.on('data', (text) => (said = (said + text).slice(-3000)));
    const end = new Promise<never>((_, reject) =>
      app.on('exit', () => reject(new Error(`${this.name} crashed:\n${said}`))),
    );
    // Orders that are still open fail with the crash instead of waiting forever. This handler also
    // keeps the rejection from counting as unhandled, which a plain `kill` would otherwise cause.
    end.catch((error) => {
      for (const { reject } of this.#waiting.values()) reject(error);
    });
    // The first message is the app's 'ready', not an answer, so the handler for answers is added
    // after it. An exit before that makes `start` fail.
    await Promise.race([once(app, 'message'), end]);
    app.on('message', ([id, answer, error]: [number, never, string?]) => {
      const asked = this.#waiting.get(id);
      this.#waiting.delete(id);
      if (error) asked?.reject(new Error(`${this.name}: ${error}`));
      else asked?.resolve(answer);
    });
  }

  /** The places of its tabs. */
  get tabs() {
    return this.site ? [0, 1] : [0];
  }

  get kind() {
    return this.site ? 'browser' : 'phone';
  }

  /** Sets the clock, also for later starts. */
  async setClock(ahead: number): Promise<void> {
    // Replaces the lead rather than adding to it: 1000 and then 5000 leaves the clock 5000 ahead.
    this.ahead = ahead;
    await this.do('setClock', ahead);
  }

  /** Kills the app without a warning. Nothing is finished, and the last orders get no answer. */
  async kill(): Promise<void> {
    // Emptied before the signal, so that the exit rejects nobody; the promises of open orders stay
    // pending. If the process is already gone, `kill` returns false and there is no exit to await.
    this.#waiting.clear();
    if (this.#app?.kill('SIGKILL')) await once(this.#app, 'exit');
  }

  do<Name extends Order>(name: Name, ...values: Parameters<Orders[Name]>): Promise<Answer<Name>> {
    // Numbers go on across restarts, so no two orders of a device share one.
    const id = ++this.#asked;
    return new Promise((resolve, reject) => {
      this.#waiting.set(id, { resolve, reject });
      this.#app!.send([id, name, ...values]);
    });
  }

  /** Returns what a browser hasn't sent yet, as its databases hold it. */
  get waiting(): unknown[] {
    type Database = { stores: { name: string; records: unknown[] }[] };
    const file = readFileSync(join(this.#folder, 'databases'));
    const databases: Map<string, Database> = deserialize(file);
    const stores = [...databases.values()].flatMap((database) => database.stores);
    // Takes the records of every store named 'outbox', whichever database it is in.
    return stores.flatMap(({ name, records }) => (name === 'outbox' ? records : []));
  }

  async throwAway(): Promise<void> {
    // Waits for the exit first, so that the process can't write into the folder while it is being
    // removed.
    await this.kill();
    rmSync(this.#folder, { recursive: true });
  }
}
