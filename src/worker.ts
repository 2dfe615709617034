import { clientsClaim, cacheNames } from 'workbox-core';
import type { WorkboxPlugin } from 'workbox-core/types';
import { ExpirationPlugin } from 'workbox-expiration';
import { PrecacheController, PrecacheRoute } from 'workbox-precaching';
import { registerRoute } from 'workbox-routing';
import { CacheFirst, NetworkFirst, NetworkOnly } from 'workbox-strategies';
import { SERVICES, type Services } from '@/domain/services';

/*
 * Keeps the page, so that it opens without a network, and pictures that were seen. It stands in front
 * of the server: whatever it isn't asked to keep goes there untouched.
 */

interface LastingEvent extends Event {
  waitUntil(work: Promise<unknown>): void;
  notification: Notification;
}
interface OpenPage {
  url: string;
  focus(): Promise<unknown>;
}
interface KeptFile {
  url: string;
  revision: string | null;
  /** The file of the build that holds it together with others. */
  batch?: string;
}
/** TypeScript knows either pages or workers; this project is pages. */
declare const self: {
  location: Location;
  __WB_MANIFEST: KeptFile[];
  /** The server puts it before this script as it does in the page. */
  __ZV_CONFIG__?: { services?: Partial<Services> };
  skipWaiting(): Promise<void>;
  clients: {
    matchAll(options: object): Promise<OpenPage[]>;
    openWindow(url: string): Promise<unknown>;
  };
  addEventListener(
    type: 'install' | 'activate' | 'notificationclick',
    run: (event: LastingEvent) => void,
  ): void;
  addEventListener(type: 'message', run: (event: MessageEvent) => void): void;
};

const DAY = 24 * 3600;
const PAGE = 'index.html';
const home = new URL('.', self.location.href);
const services = { ...SERVICES, ...self.__ZV_CONFIG__?.services };

/** The first part of an address under the app's own: "api", "help". */
const areaOf = ({ href }: URL) =>
  href.startsWith(home.href) ? href.slice(home.href.length).split(/[/?#]/)[0]! : '';

/** The kept page holds the server's configuration, so a new one makes it another page. */
const files = self.__WB_MANIFEST.map((file) =>
  file.url === PAGE
    ? { ...file, revision: file.revision + JSON.stringify(self.__ZV_CONFIG__ ?? null) }
    : file,
);

// A proxy that wants somebody to sign in answers everything with its page. That is no version of this one.
const onlyOurs: WorkboxPlugin = {
  async fetchDidSucceed({ request, response }) {
    const isPage = /html/.test(response.headers.get('Content-Type') ?? '');
    const { pathname } = new URL(request.url);
    const isOurs = pathname.endsWith(`/${PAGE}`)
      ? (await response.clone().text()).includes('__ZV_CONFIG__')
      : pathname.endsWith('.html');
    if (isPage && !isOurs) throw new Error(`Something else answered in place of ${request.url}`);
    return response;
  },
};

/** Pages that are open while another takes over go on with what they were built with. */
const LAST_BUILD = 'last-build';

async function keepLastBuild(): Promise<void> {
  const current = new Set(files.map(({ url }) => new URL(url, home).href));
  const kept = await caches.open(cacheNames.precache);
  const old = (await kept.keys()).filter(
    ({ url }) => areaOf(new URL(url)) === 'assets' && !current.has(url),
  );
  if (!old.length) return;
  await caches.delete(LAST_BUILD);
  const last = await caches.open(LAST_BUILD);
  for (const request of old) await last.put(request, (await kept.match(request))!);
}
self.addEventListener('install', (event) => event.waitUntil(keepLastBuild()));

const kept = new PrecacheController({ plugins: [onlyOurs] });
kept.addToCacheList(files);

const keyOf = ({ url }: { url: string }) => kept.getCacheKeyForURL(url)!;

async function missingFiles(): Promise<KeptFile[]> {
  const requests = await (await caches.open(cacheNames.precache)).keys();
  const there = new Set(requests.map(({ url }) => url));
  return files.filter((file) => !there.has(keyOf(file)));
}

/** What the person opens meanwhile comes first. */
const ask = (url: string, cache: RequestCache) =>
  new Request(new URL(url, home), { cache, credentials: 'same-origin', priority: 'low' });

async function keepFile(file: KeptFile, event: LastingEvent): Promise<void> {
  // A file whose name doesn't change with its content is compared with the server's.
  const request = ask(file.url, file.revision ? 'no-cache' : 'default');
  const params = { cacheKey: keyOf(file) };
  await Promise.all(kept.strategy.handleAll({ event, request, params }));
}

/** Keeps the files of a batch, each with the headers that the server gives to all files alike. */
async function keepBatch(batch: string): Promise<void> {
  const answer = await fetch(ask(batch, 'no-store'));
  if (!answer.ok) return;
  const content = new Uint8Array(await answer.arrayBuffer());
  let start = content.indexOf('\n'.charCodeAt(0)) + 1;
  const firstLine = new TextDecoder().decode(content.subarray(0, start));
  const list = JSON.parse(firstLine) as [url: string, type: string, length: number][];
  const isWhole = list.reduce((sum, [, , length]) => sum + length, start) === content.length;
  if (!isWhole) return;
  const cache = await caches.open(cacheNames.precache);
  await Promise.all(
    list.map(([url, type, length]) => {
      const file = content.subarray(start, (start += length));
      const headers = new Headers(answer.headers);
      for (const name of ['Content-Encoding', 'Content-Length', 'ETag']) headers.delete(name);
      headers.set('Content-Type', type);
      return cache.put(keyOf({ url }), new Response(file, { headers }));
    }),
  );
}

/** On a slow line each answer is waited for longer than its bytes take, so four come side by side. */
async function fourAtATime(tasks: (() => Promise<void>)[]): Promise<void> {
  const waiting = [...tasks];
  const next = async () => {
    for (let task = waiting.shift(); task; task = waiting.shift()) await task();
  };
  await Promise.all([next(), next(), next(), next()]);
}

const numberIn = (batch: string, some: KeptFile[]) =>
  some.filter((file) => file.batch === batch).length;

async function keepFiles(event: LastingEvent): Promise<void> {
  const missing = await missingFiles();
  // A batch costs the bytes of all its files, also of those that are there.
  const batches = [...new Set(missing.flatMap(({ batch }) => batch ?? []))].filter(
    (batch) => numberIn(batch, missing) > numberIn(batch, files) / 2,
  );
  const apart = missing.filter(({ batch }) => !batch || !batches.includes(batch));
  const oneByOne = (some: KeptFile[]) => some.map((file) => () => keepFile(file, event));
  await fourAtATime([
    ...batches.map((batch) => () => keepBatch(batch).catch(() => {})),
    ...oneByOne(apart),
  ]);
  // What a batch should have brought.
  await fourAtATime(oneByOne(await missingFiles()));
}
self.addEventListener('install', (event) => event.waitUntil(keepFiles(event)));
self.addEventListener('activate', (event) => void kept.activate(event));
registerRoute(new PrecacheRoute(kept, { ignoreURLParametersMatching: [/^v$/] }));
registerRoute(
  ({ url }) => areaOf(url) === 'assets',
  async ({ request }) => (await caches.match(request, { cacheName: LAST_BUILD })) ?? fetch(request),
);

const sayOffline = { handlerDidError: () => kept.matchPrecache('offline.html') };
const NOT_THE_APP = ['api', 'uploads', 'help'];
const isPage = (request: Request, areas: string[], url: URL) =>
  request.mode === 'navigate' && areas.includes(areaOf(url));

registerRoute(
  ({ request, url }) => request.mode === 'navigate' && !NOT_THE_APP.includes(areaOf(url)),
  kept.createHandlerBoundToURL(PAGE),
);
// Signing in elsewhere begins with such a page: yesterday's would lead nowhere.
registerRoute(
  ({ request, url }) => isPage(request, ['api', 'help'], url),
  new NetworkOnly({ plugins: [sayOffline] }),
);

/** Only what it should be: a hotel's page in the place of a picture would stay for weeks. */
const keepOnly = (type: RegExp) => ({
  cacheWillUpdate: async ({ response }: { response: Response }) =>
    response.status === 200 && type.test(response.headers.get('Content-Type') ?? '')
      ? response
      : null,
});
const atMost = (maxEntries: number, days: number) =>
  new ExpirationPlugin({ maxEntries, maxAgeSeconds: days * DAY, purgeOnQuotaError: true });

/** Of what another host doesn't show to scripts, browsers count each picture as several megabytes. */
const openly = {
  requestWillFetch: async ({ request }: { request: Request }) =>
    new URL(request.url).origin === home.origin
      ? request
      : new Request(request.url, { mode: 'cors', credentials: 'omit' }),
  handlerDidError: ({ request }: { request: Request }) => fetch(request),
};
const pictures = (cacheName: string, maxEntries: number, days: number) =>
  new CacheFirst({
    cacheName,
    matchOptions: { ignoreVary: true },
    plugins: [openly, keepOnly(/^image\//), atMost(maxEntries, days)],
  });

registerRoute(
  ({ request, url }) => isPage(request, ['uploads'], url),
  new NetworkFirst({
    cacheName: 'pages-cache',
    networkTimeoutSeconds: 3,
    plugins: [keepOnly(/^image\//), sayOffline],
  }),
);
registerRoute(({ url }) => url.pathname.includes('/uploads/'), pictures('uploads-cache', 400, 60));
registerRoute(
  ({ url }) => url.href.startsWith(`${services.openFoodFactsImages}/`),
  pictures('off-images-cache', 200, 30),
);
/** Other services' addresses hold the person's key. */
const isProduct = (url: URL) =>
  url.href.startsWith(`${home.href}api/proxy?`) &&
  url.searchParams.get('url')?.startsWith(`${services.openFoodFacts}/`);
registerRoute(
  ({ url }) => !!isProduct(url),
  new NetworkFirst({ cacheName: 'off-api-cache', plugins: [keepOnly(/json/), atMost(50, 1)] }),
);

// A new version waits until somebody wants it; the first one begins at once.
self.addEventListener('message', ({ data }) => {
  if (data?.type === 'SKIP_WAITING') void self.skipWaiting();
});
clientsClaim();

async function openApp(): Promise<unknown> {
  const pages = await self.clients.matchAll({ type: 'window', includeUncontrolled: true });
  const page = pages.find(({ url }) => url.startsWith(home.href));
  return page ? page.focus() : self.clients.openWindow(home.href);
}
self.addEventListener('notificationclick', (event) => {
  event.notification.close();
  event.waitUntil(openApp());
});
