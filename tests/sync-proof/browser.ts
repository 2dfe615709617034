/*
 * Lets one Node process act as a browser with several tabs on the same site. `runInBrowser`
 * prepares the globals of the whole process and has to come first; `openTab` then gives each page
 * its own set of globals to run with. Tabs meet in shared state: `tabs` passes on storage events
 * and changes of the surroundings, `locks` queues work by name. A tab's `isOpen` flag and its
 * `endings` cut it off once it is closed.
 */
import { join } from 'node:path';
import { openWindow } from '../../dev/phone/window';
import { keepDatabasesIn } from '../support/indexed-db';
import { pictures } from '../support/pictures';
import { runOn } from '../../dev/phone/globals';
import type { Phone } from '../../dev/phone/phone';
import { runPage, type Page } from './run-page';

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
  // Relative paths resolve against the server, as they would on its page. The cookie is read at
  // each request, so a new one in `site` counts from the next request on.
  globalThis.fetch = (path, options) =>
    fetch(new URL(String(path), site.server), {
      ...options,
      headers: { ...options?.headers, cookie: site.cookie },
    });
  device.tell = (news) => {
    if ('surroundings' in news) for (const { change } of tabs) change(news.surroundings);
  };
}

/** Ends with the tab. */
type Ending = () => void;

interface Tab {
  page: Page;
  change: ReturnType<typeof openWindow>;
  dispatchEvent: typeof dispatchEvent;
  close: Ending;
}
const tabs = new Set<Tab>();

/** The end of the last work under each lock. */
const locks = new Map<string, Promise<unknown>>();

/**
 * Opens the page in a new tab. It shares its databases, local storage, channels and locks with the
 * others. Its modules, events and timers are its own, and nothing of it goes on once it is closed.
 */
export function openTab(device: Phone): Tab {
  let isOpen = true;
  const endings = new Set<Ending>();
  const closed = new Promise<void>((resolve) => endings.add(resolve));
  /** A closed tab hears no answer. */
  const hear = <Answer>(answer: Promise<Answer>) =>
    new Promise<Answer>((resolve, reject) => {
      // After closing, neither callback settles the outer promise, so code of the page that awaits
      // it never resumes.
      answer.then(
        (value) => isOpen && resolve(value),
        (error) => isOpen && reject(error),
      );
    });

  const change = openWindow(device.surroundings);
  const { document, location, navigator } = globalThis;
  const { addEventListener, removeEventListener, dispatchEvent } = globalThis;

  const opened = performance.now();
  const timer =
    (start: typeof setTimeout | typeof setInterval) =>
    (work: (...values: unknown[]) => void, time?: number, ...values: unknown[]) =>
      start(() => isOpen && work(...values), time);

  // As in browsers, only the other tabs get a storage event, and only if the value changed:
  // writing 'a' over 'a' sends nothing, 'b' over 'a' sends oldValue 'a' and newValue 'b'.
  function write(key: string, value: string | null): void {
    const oldValue = localStorage.getItem(key);
    if (!isOpen || value === oldValue) return;
    if (value === null) localStorage.removeItem(key);
    else localStorage.setItem(key, value);
    const news = { key, oldValue, newValue: value };
    for (const other of tabs)
      if (other !== tab)
        setTimeout(() => other.dispatchEvent(Object.assign(new Event('storage'), news)));
  }

  function lock<Result>(name: string, work: () => Promise<Result>) {
    const before = locks.get(name) ?? Promise.resolve();
    // Work starts when the turn before it has ended. Closing the tab ends the race and so frees
    // the lock; work whose turn comes after closing isn't started at all. The promise stored below
    // swallows errors, since otherwise one failure would reject the later turns too.
    const turn = before.then(() => Promise.race([isOpen ? work() : closed, closed]));
    locks.set(
      name,
      turn.catch(() => {}),
    );
    return hear(turn);
  }

  const own = {
    __proto__: null,
    document,
    location,
    addEventListener,
    removeEventListener,
    dispatchEvent,
    navigator: Object.assign(navigator, { locks: { request: lock } }),
    localStorage: Object.assign(Object.create(localStorage), {
      setItem: (key: string, value: unknown) => write(key, String(value)),
      removeItem: (key: string) => write(key, null),
    }),
    performance: {
      // Counts from the tab's opening: if it opened at 5000, a reading of 5200 gives 200, and
      // `timeOrigin` is later by the same 5000.
      now: () => performance.now() - opened,
      timeOrigin: performance.timeOrigin + opened,
    },
    setTimeout: timer(setTimeout),
    setInterval: timer(setInterval),
    fetch: (...request: Parameters<typeof fetch>) => hear(fetch(...request)),
    indexedDB: Object.assign(Object.create(indexedDB), {
      open(...database: Parameters<IDBFactory['open']>) {
        const opening = indexedDB.open(...database);
        opening.addEventListener('success', () => {
          const end = () => opening.result.close();
          // A database may open after the tab is closed. The endings have run by then, so the
          // connection is closed at once.
          if (isOpen) endings.add(end);
          else end();
        });
        return opening;
      },
    }),
    BroadcastChannel: class extends BroadcastChannel {
      constructor(name: string) {
        super(name);
        endings.add(() => this.close());
      }
      override postMessage(message: unknown) {
        if (isOpen) super.postMessage(message);
      }
    },
  };

  const tab: Tab = {
    page: runPage(own),
    change,
    dispatchEvent,
    close() {
      // Comes before the endings, so that nothing they set off can still reach the page.
      isOpen = false;
      tabs.delete(tab);
      for (const end of endings) end();
    },
  };
  tabs.add(tab);
  return tab;
}
