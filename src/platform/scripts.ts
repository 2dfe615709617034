import { SaidError } from '@/domain/text-key';
import { pause } from './pause';

/** A part of the app that can't be loaded now. */
export class MissingCode extends SaidError {
  /** `isOutdated` says that the server has a newer page, whose files have other names. */
  constructor(
    message: string,
    readonly isOutdated = false,
  ) {
    super(message, { key: 'common.errors.cant_reach_server' });
  }
}

const fetched = new Map<string, Promise<unknown>>();

async function fetchWhole(file: string): Promise<void> {
  const answer = await fetch(file);
  if (!answer.ok) throw new Error(`${file}: ${answer.status}`);
  await answer.arrayBuffer();
}

/** Loads a file into the browser's cache. If that fails, the next call tries again. */
function fetchOnce(file: string): Promise<unknown> {
  const known = fetched.get(file);
  if (known) return known;
  const fetching = fetchWhole(file);
  fetched.set(file, fetching);
  fetching.catch(() => fetched.delete(file));
  return fetching;
}

const preloaded = new Set<string>();

function preload(file: string): void {
  if (preloaded.has(file)) return;
  preloaded.add(file);
  const link = document.createElement('link');
  document.head.append(Object.assign(link, { rel: 'modulepreload', href: file }));
}

/**
 * Otherwise a browser finds a script's files one after the other, and each costs a slow line's delay. WebKit
 * would remember a preload that has failed, even when the page is reloaded.
 */
const canPreload = () => /Chrome\//.test(navigator.userAgent);

/** Until the page is reloaded, Firefox never asks again for a script that has failed. */
const remembersFailures = () => /Firefox/.test(navigator.userAgent);

const statusOf = (address: string) =>
  fetch(address).then(
    ({ status }) => status,
    () => 0,
  );

/** Whether the server has a newer page. A proxy may answer 404, too, but does so for the page as well. */
const isGone = async (file: string) =>
  (await statusOf(file)) === 404 && (await statusOf('./')) === 200;

/**
 * Runs an `import()` of the built page. Where a failure would be remembered, all its files are fetched before.
 * They are relative to `importer`, and the first is the one that is imported.
 */
export async function importWhenHere<Module>(
  load: () => Promise<Module>,
  files: string[] = [],
  importer?: string,
): Promise<Module> {
  const addresses = files.map((file) => new URL(file, importer).href);
  try {
    // A service worker has all files already.
    if (!navigator.serviceWorker?.controller) {
      if (canPreload()) addresses.forEach(preload);
      if (remembersFailures()) await Promise.all(addresses.map(fetchOnce));
    }
    return await load();
  } catch (error) {
    const isOutdated = !!addresses[0] && (await isGone(addresses[0]));
    throw new MissingCode((error as Error).message, isOutdated);
  }
}

/** Loads something that nobody has tapped, so nobody would try again. It comes as soon as the server answers. */
export async function loadPatiently<Loaded>(load: () => Promise<Loaded>): Promise<Loaded> {
  for (;;)
    try {
      return await load();
    } catch (error) {
      if (error instanceof MissingCode && error.isOutdated) throw error;
      await pause(5000);
    }
}
