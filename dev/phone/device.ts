import { lstatSync, mkdirSync, realpathSync } from 'node:fs';
import { dirname, join, sep } from 'node:path';
import type { PhoneNews, StorageChange, Surroundings } from './bridge';
import { JsonFile } from './json-file';

/**
 * The parts of a phone that all plugins use: its folder, its storage, and its connection to the
 * page.
 */
export class Device {
  readonly localStorage: JsonFile<string>;
  surroundings: Surroundings = { online: true, visible: true };
  /** Sends news to the page, if one is open. */
  tell: (news: PhoneNews) => void = () => {};

  constructor(readonly folder: string) {
    this.localStorage = new JsonFile(this.file('local-storage.json'));
  }

  /**
   * Returns where a file of the phone is on this machine. Neither dots nor links lead out of the
   * phone's folder.
   */
  file(path: string): string {
    mkdirSync(this.folder, { recursive: true });
    const home = realpathSync(this.folder);
    const wanted = join(home, join(sep, path));
    let there = wanted;
    while (!lstatSync(there, { throwIfNoEntry: false })) there = dirname(there);
    if (!(realpathSync(there) + sep).startsWith(home + sep))
      throw new Error(`${path} is not in the phone`);
    return wanted;
  }

  /** Stores a change that the page has made to its local storage. */
  keep(change: StorageChange): void {
    if (change[0] === 'setItem') this.localStorage.set(change[1], change[2]);
    else if (change[0] === 'removeItem') this.localStorage.delete(change[1]);
    else this.localStorage.clear();
  }

  change(surroundings: Partial<Surroundings>): void {
    this.surroundings = { ...this.surroundings, ...surroundings };
    this.tell({ surroundings: this.surroundings });
  }
}
