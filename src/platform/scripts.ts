import { SaidError } from '@/domain/text-key';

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

/** Until the page is reloaded, Firefox never asks again for a script that has failed. */
const remembersFailures = () => /Firefox/.test(navigator.userAgent);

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
    if (remembersFailures() && !navigator.serviceWorker?.controller)
      await Promise.all(addresses.map(fetchOnce));
    return await load();
  } catch (error) {
    const answer = addresses[0] ? await fetch(addresses[0]).catch(() => null) : null;
    throw new MissingCode((error as Error).message, answer?.status === 404);
  }
}
