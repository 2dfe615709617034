import type { Parcel } from './parcels';

/** After so many rows were refused one by one, the rest of their table waits for the next flush. */
const TRIES = 3;

/**
 * The names of records that were ever refused. They are sent after all others, because the server may
 * never take them.
 */
const refusedBefore = new Set<string>();

/**
 * Collects what the server has refused during one flush. It refuses a whole table because of one
 * row, so the rows are then sent one by one, and only the bad one has to wait.
 */
export class Refusals {
  /** The number of rows in one request. */
  rows = 200;
  readonly #reasons = new Map<string, string>();
  /** How many rows were refused one by one, by table. */
  readonly #alone = new Map<string, number>();

  get reason(): string | null {
    return [...new Set(this.#reasons.values())].join(' ') || null;
  }
  includes = ({ name, table }: Parcel) => this.#reasons.has(name) || this.#reasons.has(table);

  add({ name }: Parcel, reason: string): void {
    this.#reasons.set(name, reason);
    refusedBefore.add(name);
  }
  /**
   * A whole request was refused. It may be too large for a proxy, or one of its rows may be the
   * reason, so the next one is smaller.
   */
  addAll(sent: Parcel[], reason: string): void {
    if (sent.length > 1) this.rows = Math.floor(sent.length / 2);
    else this.add(sent[0]!, reason);
  }
  addTable(table: string, sent: Parcel[], reason: string): void {
    const [row, ...others] = sent;
    const alone = this.#alone.get(table) ?? 0;
    this.#alone.set(table, others.length ? alone : alone + 1);
    if (!others.length) this.add(row!, reason);
    if (alone + 1 === TRIES) this.#reasons.set(table, reason);
  }

  /** Leaves out rows of tables that are sent one by one, except the first of each. */
  inTurn(parcels: Parcel[]): Parcel[] {
    const begun = new Set<string>();
    const isLast = ({ name }: Parcel) => Number(refusedBefore.has(name));
    const sorted = [...parcels].sort((one, other) => isLast(one) - isLast(other));
    return sorted.filter(({ table }) => {
      const isSecond = begun.has(table);
      begun.add(table);
      return !isSecond || !this.#alone.has(table);
    });
  }
}
