import { clientsClaim, cacheNames } from 'workbox-core';
import type { WorkboxPlugin } from 'workbox-core/types';
import { ExpirationPlugin } from 'workbox-expiration';
import { PrecacheController, PrecacheRoute } from 'workbox-precaching';
import { registerRoute } from 'workbox-routing';
import { CacheFirst, NetworkFirst, NetworkOnly } from 'workbox-strategies';
import { DAY, SECOND } from '@/domain/lengths-of-time';
import { SERVICES, type Services } from '@/domain/services';
import { UPLOADS_CACHE } from '@/domain/upload-name';

/*
 * Keeps a copy of the page, so that it opens without a network, and of pictures that were shown.
 * All requests of the page pass through this worker. Those that it has no rule for go to the server
 * unchanged.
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
  /** The address of a file that contains this one together with others of the build. */
  batch?: string;
}
/** TypeScript knows the types of pages or those of workers, and this project has those of pages. */
declare const self: {
  location: Location;
  navigator: { language: string };
  __WB_MANIFEST: KeptFile[];
  /** The server's configuration, which it writes into this script as it does into the page. */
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

const PAGE = 'index.html';
const home = new URL('.', self.location.href);
const services = { ...SERVICES, ...self.__ZV_CONFIG__?.services };

/** Returns the first part of an address within the app, such as "api" or "help". */
const areaOf = ({ href }: URL) =>
  href.startsWith(home.href) ? href.slice(home.href.length).split(/[/?#]/)[0]! : '';

const built = self.__WB_MANIFEST;
/** The names of emoji are large, so they are stored in one language only: the browser's, or English. */
const isEmoji = ({ url }: KeptFile) => url.startsWith('vendor/emoji-');
const ownEmoji = `vendor/emoji-${self.navigator.language.slice(0, 2)}.json`;
const emoji = built.some(({ url }) => url === ownEmoji) ? ownEmoji : 'vendor/emoji-en.json';

/**
 * The stored page contains the server's configuration. If that changes, the page has to be stored
 * again.
 */
const files = built
  .filter((file) => !isEmoji(file) || file.url === emoji)
  .map((file) =>
    file.url === PAGE
      ? { ...file, revision: file.revision + JSON.stringify(self.__ZV_CONFIG__ ?? null) }
      : file,
  );

// A proxy that asks people to sign in answers every request with its own page. That must not be
// stored as the app's.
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

/** The files of the previous build, because pages that are still open need them after an update. */
const LAST_BUILD = 'last-build';

async function keepLastBuild(): Promise<void> {
  const current = new Set(files.map(({ url }) => new URL(url, home).href));
  const cache = await caches.open(cacheNames.precache);
  const old = (await cache.keys()).filter(
    ({ url }) => areaOf(new URL(url)) === 'assets' && !current.has(url),
  );
  if (!old.length) return;
  await caches.delete(LAST_BUILD);
  const last = await caches.open(LAST_BUILD);
  for (const request of old) await last.put(request, (await cache.match(request))!);
}
self.addEventListener('install', (event) => event.waitUntil(keepLastBuild()));

const precache = new PrecacheController({ plugins: [onlyOurs] });
precache.addToCacheList(files);

const keyOf = ({ url }: { url: string }) => precache.getCacheKeyForURL(url)!;

async function missingFiles(): Promise<KeptFile[]> {
  const requests = await (await caches.open(cacheNames.precache)).keys();
  const stored = new Set(requests.map(({ url }) => url));
  return files.filter((file) => !stored.has(keyOf(file)));
}

/** Makes a request with low priority, so that it doesn't delay what the person opens. */
const ask = (url: string, cache: RequestCache) =>
  new Request(new URL(url, home), { cache, credentials: 'same-origin', priority: 'low' });

async function keepFile(file: KeptFile, event: LastingEvent): Promise<void> {
  // If a file's name doesn't change with its content, the server has to be asked whether it has changed.
  const request = ask(file.url, file.revision ? 'no-cache' : 'default');
  const params = { cacheKey: keyOf(file) };
  await Promise.all(precache.strategy.handleAll({ event, request, params }));
}

/**
 * Stores the files of a batch. The server sends the same headers for all files, so each gets those
 * of the answer.
 */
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

/**
 * Runs four tasks at the same time, because on a slow line most of the time is spent waiting for
 * answers.
 */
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
  // A batch always contains all its files. It is worth loading only if more than half of them are
  // missing.
  const batches = [...new Set(missing.flatMap(({ batch }) => batch ?? []))].filter(
    (batch) => numberIn(batch, missing) > numberIn(batch, files) / 2,
  );
  const single = missing.filter(({ batch }) => !batch || !batches.includes(batch));
  const oneByOne = (some: KeptFile[]) => some.map((file) => () => keepFile(file, event));
  await fourAtATime([
    ...batches.map((batch) => () => keepBatch(batch).catch(() => {})),
    ...oneByOne(single),
  ]);
  // If a batch couldn't be loaded, its files are loaded one by one.
  await fourAtATime(oneByOne(await missingFiles()));
}
self.addEventListener('install', (event) => event.waitUntil(keepFiles(event)));
self.addEventListener('activate', (event) => void precache.activate(event));
registerRoute(new PrecacheRoute(precache, { ignoreURLParametersMatching: [/^v$/] }));
// The app may speak another language than the browser. Without a network the stored names are better than none.
registerRoute(
  ({ url }) => url.href.startsWith(`${home.href}vendor/emoji-`),
  async ({ request }) =>
    fetch(request).catch(async () => (await precache.matchPrecache(emoji)) ?? Response.error()),
);
registerRoute(
  ({ url }) => areaOf(url) === 'assets',
  async ({ request }) => (await caches.match(request, { cacheName: LAST_BUILD })) ?? fetch(request),
);

const sayOffline = { handlerDidError: () => precache.matchPrecache('offline.html') };
const NOT_THE_APP = ['api', 'uploads', 'help'];
const isPage = (request: Request, areas: string[], url: URL) =>
  request.mode === 'navigate' && areas.includes(areaOf(url));

registerRoute(
  ({ request, url }) => request.mode === 'navigate' && !NOT_THE_APP.includes(areaOf(url)),
  precache.createHandlerBoundToURL(PAGE),
);
// These pages always come from the server. An older copy would be of no use, for example at the
// start of a sign-in.
registerRoute(
  ({ request, url }) => isPage(request, ['api', 'help'], url),
  new NetworkOnly({ plugins: [sayOffline] }),
);

/**
 * Stores only answers of the expected type. Otherwise the sign-in page of a hotel could replace a
 * picture for weeks.
 */
const keepOnly = (type: RegExp) => ({
  cacheWillUpdate: async ({ response }: { response: Response }) =>
    response.status === 200 && type.test(response.headers.get('Content-Type') ?? '')
      ? response
      : null,
});
const atMost = (maxEntries: number, days: number) =>
  new ExpirationPlugin({
    maxEntries,
    maxAgeSeconds: (days * DAY) / SECOND,
    purgeOnQuotaError: true,
  });

/** A newer worker takes over only when this one waits for no answer. On a slow line a picture may take long. */
let requests = new AbortController();
const endRequests = () => {
  requests.abort();
  requests = new AbortController();
};

/**
 * Asks for pictures of other hosts in a way that scripts may read them. Otherwise browsers count
 * each one as several megabytes.
 */
const openly = {
  requestWillFetch: async ({ request }: { request: Request }) =>
    new URL(request.url).origin === home.origin
      ? new Request(request, requests)
      : new Request(request.url, { mode: 'cors', credentials: 'omit', signal: requests.signal }),
  handlerDidError: ({ request }: { request: Request }) => fetch(request, requests),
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
registerRoute(({ url }) => url.pathname.includes('/uploads/'), pictures(UPLOADS_CACHE, 400, 60));
registerRoute(
  ({ url }) => url.href.startsWith(`${services.openFoodFactsImages}/`),
  pictures('off-images-cache', 200, 30),
);
/**
 * Whether this is a request for a product. Requests to other services contain the person's key, so
 * they aren't stored.
 */
const isProduct = (url: URL) =>
  url.href.startsWith(`${home.href}api/proxy?`) &&
  url.searchParams.get('url')?.startsWith(`${services.openFoodFacts}/`);
registerRoute(
  ({ url }) => !!isProduct(url),
  new NetworkFirst({ cacheName: 'off-api-cache', plugins: [keepOnly(/json/), atMost(50, 1)] }),
);

// A newer version waits until the person switches to it. The first one is used at once.
self.addEventListener('message', ({ data }) => {
  if (data?.type === 'SKIP_WAITING') void self.skipWaiting();
  if (data?.type === 'END_REQUESTS') endRequests();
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
