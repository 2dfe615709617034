import type { Action, Version } from './person';
import type { View } from './view';

/** Errors that people see if somebody else was quicker. */
export const TOO_LATE = /no longer in your diary|not found|no longer exists|already in progress/;

interface Write {
  version: Version;
  /** The device on which it was written. */
  device?: string;
  /** All earlier versions that the person had seen when they wrote this one. */
  replaced: Set<Write>;
}

/**
 * Notes what people did, and knows what has to be there in the end. It uses none of the client's
 * rules.
 */
export class Ledger {
  readonly #writes = new Map<string, Write[]>();

  /**
   * With `isLast` everything else that was done on this device was done before. It is replaced, even if
   * it was done in another tab and this one doesn't show it yet.
   */
  note({ thing, before, after, unsure }: Action, device?: string, isLast = false): void {
    const known = this.#writes.get(thing) ?? [];
    // "Yes" and "no" are written many times, so nobody can say which one was seen.
    const seen = known.filter(
      (write) =>
        (write.version === before && typeof before === 'string') ||
        (isLast && device && write.device === device),
    );
    const replaced = new Set(seen.flatMap((write) => [write, ...write.replaced]));
    const still = unsure ? [{ version: before, replaced: new Set<Write>() }] : [];
    this.#writes.set(thing, [...known, { version: after, device, replaced }, ...still]);
  }

  /**
   * Returns the versions that a thing may have. If two people didn't know of each other's change,
   * either may remain. A version that somebody has seen and replaced may not, and an entry that
   * anybody has deleted has to be gone.
   */
  #possible(thing: string): Version[] {
    const writes = this.#writes.get(thing) ?? [];
    if (/ (entry|portion|water) /.test(thing) && writes.some(({ version }) => version === null))
      return [null];
    const replaced = new Set(writes.flatMap((write) => [...write.replaced]));
    return writes.filter((write) => !replaced.has(write)).map(({ version }) => version);
  }

  /** Notes that all devices show the same now. Everybody who writes later has seen it. */
  settle({ versions }: View, open: string): void {
    for (const thing of this.#writes.keys())
      if (thing !== open)
        this.#writes.set(thing, [{ version: versions[thing] ?? null, replaced: new Set() }]);
  }

  /** Returns the things that a view shows in an impossible version. */
  faultsOf({ versions }: View): string[] {
    const things = new Set([...this.#writes.keys(), ...Object.keys(versions)]);
    return [...things].filter((thing) => {
      const possible = this.#possible(thing);
      const shown = versions[thing] || null;
      return !(possible.length ? possible : [null]).some((one) => (one || null) === shown);
    });
  }
}
