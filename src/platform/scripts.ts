import { SaidError } from '@/domain/text-key';
import { isNative } from './native';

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
  if (!answer.ok) throw new MissingCode(`${file}: ${answer.status}`, answer.status === 404);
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

/**
 * Runs an `import()` of the built page once all its files are here. Until the page is reloaded, Firefox never
 * asks again for a script that has failed. `files` are relative to `importer`.
 */
export async function importWhenHere<Module>(
  load: () => Promise<Module>,
  files: string[] = [],
  importer?: string,
): Promise<Module> {
  try {
    // A phone and a service worker have all files already.
    if (!isNative && !navigator.serviceWorker?.controller)
      await Promise.all(files.map((file) => fetchOnce(new URL(file, importer).href)));
    return await load();
  } catch (error) {
    throw error instanceof MissingCode ? error : new MissingCode((error as Error).message);
  }
}
