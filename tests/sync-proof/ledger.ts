import type { Action, Version } from './person';
import type { View } from './view';

interface Write {
  version: Version;
  /** What whoever wrote this had seen, and what that had replaced. */
  replaced: Set<Write>;
}

/** What people did, and so what has to be there in the end: kept without any of the client's rules. */
export class Ledger {
  readonly #writes = new Map<string, Write[]>();

  note({ thing, before, after, unsure }: Action): void {
    const known = this.#writes.get(thing) ?? [];
    // Yes and no are written many times: nobody can say which one was seen.
    const seen = known.filter(({ version }) => version === before && typeof before === 'string');
    const replaced = new Set(seen.flatMap((write) => [write, ...write.replaced]));
    const still = unsure ? [{ version: before, replaced: new Set<Write>() }] : [];
    this.#writes.set(thing, [...known, { version: after, replaced }, ...still]);
  }

  /**
   * Where nobody knew of the other's change either may stand. One that somebody saw and replaced must
   * not, and an entry that anybody deleted is gone.
   */
  #possible(thing: string): Version[] {
    const writes = this.#writes.get(thing) ?? [];
    if (/ (entry|water) /.test(thing) && writes.some(({ version }) => version === null))
      return [null];
    const replaced = new Set(writes.flatMap((write) => [...write.replaced]));
    return writes.filter((write) => !replaced.has(write)).map(({ version }) => version);
  }

  /** All devices show this: whoever writes from now on has seen it. */
  settle({ versions }: View, open: string): void {
    for (const thing of this.#writes.keys())
      if (thing !== open)
        this.#writes.set(thing, [{ version: versions[thing] ?? null, replaced: new Set() }]);
  }

  /** The things of which a view shows what cannot be. */
  faultsOf({ versions }: View): string[] {
    const things = new Set([...this.#writes.keys(), ...Object.keys(versions)]);
    return [...things].filter((thing) => {
      const possible = this.#possible(thing).map((version) => version || null);
      return !(possible.length ? possible : [null]).includes(versions[thing] || null);
    });
  }
}
