import { MINUTE } from '@/domain/lengths-of-time';
import type { Config } from '../config';

/** A message that is later than this isn't sent any more. */
export const MOST_DELAY = 15 * MINUTE;

/** Remembers what still has to be sent, and since when. The list survives a restart. */
export class Unsent {
  readonly #since: Map<string, number>;

  constructor(
    private readonly config: Config,
    private readonly name: string,
  ) {
    this.#since = new Map(JSON.parse(config.get(name) ?? '[]'));
  }

  has = (key: string): boolean => this.#since.has(key);

  add(key: string, at: number): void {
    if (!this.has(key)) this.#keep(() => this.#since.set(key, at));
  }
  delete(key: string): void {
    if (this.has(key)) this.#keep(() => this.#since.delete(key));
  }

  /** Returns everything that isn't too old to be sent. */
  list(now: number): string[] {
    for (const [key, at] of this.#since) if (at < now - MOST_DELAY) this.delete(key);
    return [...this.#since.keys()];
  }

  #keep(change: () => void): void {
    change();
    // When the server stops while a message is being sent, the message stays in the stored list.
    if (!this.config.sql.database.isOpen) return;
    if (this.#since.size) this.config.set(this.name, JSON.stringify([...this.#since]));
    else this.config.forget(this.name);
  }
}
