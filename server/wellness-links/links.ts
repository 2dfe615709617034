import { MINUTE } from '@/domain/lengths-of-time';
import type { LinkTrouble } from '@/domain/wellness/link-trouble';
import type { Context } from '../context';
import type { Apps } from './apps';
import {
  Trouble,
  type ReadingAccess,
  type ClientApp,
  type Grant,
  type ProviderIds,
  type WatchProvider,
  type Tokens,
} from './watch-provider';

/** Somebody's account at a provider, with this server's access to it. */
export interface Link {
  id: number;
  owner: number;
  source: string;
  /** Encrypted. Null once the provider has ended the access. */
  access: string | null;
  /** JSON. */
  names: string;
  /** Why the last sync brought nothing. */
  trouble: LinkTrouble | null;
  synced_at: number | null;
  /** When the last scheduled sync was started. */
  scheduled_at: number;
  /** How many of the days that are being fetched are here already. */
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

/**
 * A token that ends sooner is renewed first, because it could end while the request is under way.
 */
const SOON = MINUTE;

const isTrouble = (error: unknown, ...kinds: Trouble['kind'][]): error is Trouble =>
  error instanceof Trouble && (!kinds.length || kinds.includes(error.kind));

/** The links of all people. Through them the server may ask for readings. */
export class Links {
  /** Called once for each link that its provider has ended. */
  onended?: (id: number) => void;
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
  /** Returns all links whose access hasn't ended. */
  all = (): Link[] =>
    this.context.sql.all('SELECT * FROM wellness_links WHERE access IS NOT NULL ORDER BY id');

  #seal = (access: StoredAccess): string =>
    this.context.config.secrets.seal(JSON.stringify(access));

  /**
   * Stores a new link. If somebody connects the same account again, what was fetched before isn't
   * fetched again.
   */
  connect(
    owner: number,
    { source }: WatchProvider,
    app: ClientApp,
    { tokens, names, lacking }: Grant,
  ): Link {
    const { sql } = this.context;
    return sql.write(() => {
      const who = JSON.stringify(names);
      if (this.of(owner, source)?.names !== who) this.#remove(owner, source);
      sql.run(
        `INSERT INTO wellness_links (owner, source, access, names, scheduled_at, trouble)
         VALUES (?, ?, ?, ?, ?, ?)
         ON CONFLICT (owner, source)
         DO UPDATE SET access = excluded.access, trouble = excluded.trouble`,
        owner,
        source,
        this.#seal({ app, tokens }),
        who,
        Date.now(),
        lacking ?? null,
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

  /** Removes a link and tells the provider. Even if that fails, the tokens are gone from here. */
  disconnect(owner: number, provider: WatchProvider): void {
    const link = this.of(owner, provider.source);
    const opened = link && this.#open(link);
    this.#remove(owner, provider.source);
    if (!opened) return;
    const names = JSON.parse(link.names) as ProviderIds;
    provider
      .revoke(opened.app, { tokens: opened.tokens, names })
      .catch((error: Error) =>
        console.warn(`[wellness] ${provider.name} revoke:`, JSON.stringify(error.message)),
      );
  }

  #open({ access }: Link): Opened | undefined {
    const json = this.context.config.secrets.open(access);
    return json ? { ...(JSON.parse(json) as StoredAccess), sealed: access! } : undefined;
  }

  /**
   * Returns a link's access as it is now. While a request was under way it may have ended, or been
   * given again.
   */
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
    if (changes) this.onended?.(id);
  }

  /**
   * Renews the tokens. Two renewals at once would end the link, so all requests wait for the same
   * one.
   */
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
      // The new token is stored before it is used, because its first use may end the old one.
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
    // Unlike `Date.now()`, this clock never jumps.
    const now = performance.now();
    const at = Math.max(now, this.#turns.get(id) ?? 0);
    this.#turns.set(id, at + pause);
    if (at > now) await this.rest(at - now);
  }

  /**
   * Returns what a provider's code needs to send requests for a link. It always gets a token that
   * is still valid.
   */
  access(id: number, provider: WatchProvider): ReadingAccess {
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
