import { createHash, randomBytes, scrypt, timingSafeEqual, type ScryptOptions } from 'node:crypto';
import { promisify } from 'node:util';
import { MINUTE, SECOND } from '@/domain/lengths-of-time';
import { oneByOne } from '@/domain/one-by-one';
import { refuse } from './input';

const derived = promisify<string, Buffer, number, ScryptOptions, Buffer>(scrypt);

interface Cost {
  N: number;
  r: number;
  p: number;
}
/** The cost that OWASP recommends. Each hash names its cost, so this one can be raised. */
const COST: Cost = { N: 2 ** 15, r: 8, p: 3 };
const nameOf = ({ N, r, p }: Cost) => [N, r, p].join('-');
/** The cost of hashes that name none. */
const FIRST_COST = '32768-8-1';

/** If this many people wait, the last one is still served before the app gives up. */
const MOST_WAITING = 10;
let waiting = 0;
/** Hashing and reading files share a few threads, so one password is hashed at a time. */
const inTurn = oneByOne();

export function refuseCrowd(): void {
  if (waiting >= MOST_WAITING) refuse('server.signing_in_busy', 429);
}

async function derive(password: string, salt: Buffer, cost: Cost, waits = false): Promise<Buffer> {
  if (!waits) refuseCrowd();
  waiting += 1;
  const options = { ...cost, maxmem: 256 * cost.N * cost.r };
  return inTurn(() => derived(password, salt, 32, options)).finally(() => (waiting -= 1));
}

export const digest = (text: string) => createHash('sha256').update(text).digest('hex');

export async function hashPassword(password: string): Promise<string> {
  const salt = randomBytes(16);
  const hash = await derive(password, salt, COST);
  return [nameOf(COST), salt.toString('hex'), hash.toString('hex')].join(':');
}

export const isHashOfToday = (hash: string) => hash.startsWith(`${nameOf(COST)}:`);

/** No password has this hash. */
const NO_HASH = `${nameOf(COST)}:${'0'.repeat(32)}:`;

/**
 * Returns whether the password is right. This takes as long for a name that nobody has as for a
 * wrong password, so nobody can find out who has an account. With `waits` a crowd doesn't matter.
 */
export async function isPassword(
  password: string,
  hash = NO_HASH,
  waits = false,
): Promise<boolean> {
  const [known = '', salted = '', named = FIRST_COST] = hash.split(':').reverse();
  const [N = 0, r = 0, p = 0] = named.split('-').map(Number);
  const salt = Buffer.from(salted, 'hex');
  const tried = (await derive(password, salt, { N, r, p }, waits)).toString('hex');
  // A cheaper hash would be checked sooner, and the time would tell that the name exists.
  if (p < COST.p) await derive(password, salt, { N, r, p: COST.p - p }, waits);
  return isSameSecret(known, tried);
}

export function isSameSecret(a: string, b: string): boolean {
  const [one, other] = [Buffer.from(a), Buffer.from(b)];
  return one.length === other.length && timingSafeEqual(one, other);
}

const FREE_ATTEMPTS = 4;
const LONGEST_WAIT = MINUTE;

/** After a few attempts in a row people have to wait, twice as long each time. */
export class Attempts {
  #attempts = new Map<string, { count: number; until: number }>();

  /** Returns how many seconds are left to wait. */
  secondsLeft(who: string, now: number): number {
    return Math.max(0, Math.ceil(((this.#attempts.get(who)?.until ?? 0) - now) / SECOND));
  }
  check(who: string): void {
    const seconds = this.secondsLeft(who, Date.now());
    if (seconds) refuse('server.too_many_attempts', 429, { seconds });
  }
  count(who: string, now: number): void {
    for (const [name, { until }] of this.#attempts)
      if (until + LONGEST_WAIT < now) this.#attempts.delete(name);
    const count = (this.#attempts.get(who)?.count ?? 0) + 1;
    const wait =
      count > FREE_ATTEMPTS ? Math.min(LONGEST_WAIT, SECOND * 2 ** (count - FREE_ATTEMPTS - 1)) : 0;
    this.#attempts.set(who, { count, until: now + wait });
  }
  forget(who: string): void {
    this.#attempts.delete(who);
  }
}
