import type { Parcel } from './parcels';

/** So many rows are tried alone before their table is left for later. */
const TRIES = 3;

/**
 * What the server would not take in one flush. It refuses a whole table for one row in it, so the rows
 * are then tried one by one: the others are not to wait for the bad one.
 */
export class Refusals {
  /** The number of rows in one request. */
  rows = 200;
  readonly #reasons = new Map<string, string>();
  /** By table, how many rows were refused alone. */
  readonly #alone = new Map<string, number>();

  get reason(): string | null {
    return [...new Set(this.#reasons.values())].join(' ') || null;
  }
  includes = ({ name, table }: Parcel) => this.#reasons.has(name) || this.#reasons.has(table);

  add({ name }: Parcel, reason: string): void {
    this.#reasons.set(name, reason);
  }
  /** If a whole request was refused, it may be too large for a proxy, or one row in it may be the reason. */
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

  /** Without those that have to wait until another one of their table was tried alone. */
  inTurn(parcels: Parcel[]): Parcel[] {
    const begun = new Set<string>();
    return parcels.filter(({ table }) => {
      const isSecond = begun.has(table);
      begun.add(table);
      return !isSecond || !this.#alone.has(table);
    });
  }
}
