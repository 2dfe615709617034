import type { Context } from '../context';
import type { Apps } from './apps';
import {
  Trouble,
  type Access,
  type ClientApp,
  type Grant,
  type Names,
  type WatchProvider,
  type Tokens,
} from './watch-provider';

/** Somebody's access to what a provider knows of them. */
export interface Link {
  id: number;
  owner: number;
  source: string;
  /** Sealed; null once the provider has ended it. */
  access: string | null;
  /** JSON. */
  names: string;
  /** Why nothing came the last time. */
  trouble: string | null;
  synced_at: number | null;
  /** The last time for a scheduled sync that was served. */
  scheduled_at: number;
  /** How many there are of the days that are being fetched. */
  days_read: number;
}
/** Tokens belong to the app that they were made for, whatever is chosen later. */
interface StoredAccess {
  app: ClientApp;
  tokens: Tokens;
}
interface Opened extends StoredAccess {
  sealed: string;
}

/** A token that ends on its way would cost a request. */
const SOON = 60_000;

const isTrouble = (error: unknown, ...kinds: Trouble['kind'][]): error is Trouble =>
  error instanceof Trouble && (!kinds.length || kinds.includes(error.kind));

/** Whose readings this server may ask for. */
export class Links {
  /** Called once for each link that its provider has ended. */
  onended?: (link: Link, trouble: Trouble) => void;
  readonly #renewals = new Map<number, Promise<Opened>>();
  /** When the next request for a link may begin. */
  readonly #turns = new Map<number, number>();

  constructor(
    private readonly context: Context,
    private readonly apps: Apps,
    private readonly rest: (ms: number) => Promise<void>,
  ) {}

  of = (owner: number, source: string): Link | undefined =>
    this.context.sql.get(
      'SELECT * FROM wellness_links WHERE owner = ? AND source = ?',
      owner,
      source,
    );
  get = (id: number): Link | undefined =>
    this.context.sql.get('SELECT * FROM wellness_links WHERE id = ?', id);
  /** Those that are open. */
  all = (): Link[] =>
    this.context.sql.all('SELECT * FROM wellness_links WHERE access IS NOT NULL ORDER BY id');

  #seal = (kept: StoredAccess): string => this.context.config.secrets.seal(JSON.stringify(kept));

  /** Somebody who gives access to the same account anew goes on where they were. */
  connect(
    owner: number,
    { source }: WatchProvider,
    app: ClientApp,
    { tokens, names }: Grant,
  ): Link {
    const { sql } = this.context;
    return sql.write(() => {
      const who = JSON.stringify(names);
      if (this.of(owner, source)?.names !== who) this.#remove(owner, source);
      sql.run(
        `INSERT INTO wellness_links (owner, source, access, names, scheduled_at)
         VALUES (?, ?, ?, ?, ?)
         ON CONFLICT (owner, source) DO UPDATE SET access = excluded.access, trouble = NULL`,
        owner,
        source,
        this.#seal({ app, tokens }),
        who,
        Date.now(),
      );
      return this.of(owner, source)!;
    });
  }

  #remove = (owner: number, source: string) =>
    this.context.sql.run(
      'DELETE FROM wellness_links WHERE owner = ? AND source = ?',
      owner,
      source,
    );

  /** The provider is told as well, and whether it listens or not, the tokens are gone from here. */
  disconnect(owner: number, provider: WatchProvider): void {
    const link = this.of(owner, provider.source);
    const opened = link && this.#open(link);
    this.#remove(owner, provider.source);
    if (!opened) return;
    const names = JSON.parse(link.names) as Names;
    provider
      .revoke(opened.app, { tokens: opened.tokens, names })
      .catch((error: Error) => console.warn(`[wellness] ${provider.name} revoke:`, error.message));
  }

  #open({ access }: Link): Opened | undefined {
    const kept = this.context.config.secrets.open(access);
    return kept ? { ...(JSON.parse(kept) as StoredAccess), sealed: access! } : undefined;
  }

  /** The link as it is now; it may have ended, or been made anew, while a request was under way. */
  #current(id: number): Opened {
    const link = this.get(id);
    const opened = link && this.#open(link);
    if (opened) return opened;
    const trouble = new Trouble(link?.access ? 'unreadable' : 'ended', 'no token');
    if (link?.access) this.#end(id, link.access, trouble);
    throw trouble;
  }

  #end(id: number, sealed: string, trouble: Trouble): void {
    const { changes } = this.context.sql.run(
      'UPDATE wellness_links SET access = NULL, trouble = ? WHERE id = ? AND access = ?',
      trouble.told,
      id,
      sealed,
    );
    if (changes) this.onended?.(this.get(id)!, trouble);
  }

  /** A second renewal would end the link, so whoever needs one meanwhile waits for the same. */
  #renew(id: number, provider: WatchProvider, used: Opened): Promise<Opened> {
    const known = this.#renewals.get(id);
    if (known) return known;
    const now = this.#current(id);
    if (now.sealed !== used.sealed) return Promise.resolve(now);
    const renewal = this.#renewNow(id, provider, now).finally(() => this.#renewals.delete(id));
    this.#renewals.set(id, renewal);
    return renewal;
  }

  async #renewNow(
    id: number,
    provider: WatchProvider,
    { sealed, ...old }: Opened,
  ): Promise<Opened> {
    const app = this.apps.renewed(this.get(id)!.owner, provider, old.app);
    try {
      const tokens = await provider.renew(app, old.tokens);
      // Kept before it is used: from its first use on the one of before may be dead.
      this.context.sql.run(
        'UPDATE wellness_links SET access = ? WHERE id = ? AND access = ?',
        this.#seal({ app, tokens }),
        id,
        sealed,
      );
      return this.#current(id);
    } catch (error) {
      if (isTrouble(error) && error.endsLink) this.#end(id, sealed, error);
      throw error;
    }
  }

  async #turn(id: number, pause: number): Promise<void> {
    // Unlike the time of day, this never jumps.
    const now = performance.now();
    const at = Math.max(now, this.#turns.get(id) ?? 0);
    this.#turns.set(id, at + pause);
    if (at > now) await this.rest(at - now);
  }

  /** What a provider's own code works with: it never sees a token that has ended. */
  access(id: number, provider: WatchProvider): Access {
    const token = async () => {
      const opened = this.#current(id);
      return opened.tokens.expiresAt - SOON > Date.now()
        ? opened
        : this.#renew(id, provider, opened);
    };
    return {
      scope: this.#current(id).tokens.scope,
      ask: async (request) => {
        await this.#turn(id, provider.pause);
        const opened = await token();
        try {
          return await request(opened.tokens.access);
        } catch (error) {
          if (!isTrouble(error, 'expired', 'scope')) throw error;
        }
        const renewed = await this.#renew(id, provider, opened);
        try {
          return await request(renewed.tokens.access);
        } catch (error) {
          if (!isTrouble(error, 'expired')) throw error;
          const trouble = new Trouble(provider.ended, error.message);
          this.#end(id, renewed.sealed, trouble);
          throw trouble;
        }
      },
    };
  }
}
