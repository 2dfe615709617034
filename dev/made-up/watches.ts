import type { Context as Request } from 'hono';
import type { Maker } from './measured';
import type { Sql } from '../../server/database';
import { refuseWith } from '../../server/input';
import { Waiting } from '../../server/waiting';

/** By the name in a path. Fitbit is reached through Google; the older way leads to the same link. */
const MAKERS = new Map<string | undefined, Maker>([
  ['google-health', 'fitbit'],
  ['fitbit', 'fitbit'],
  ['garmin', 'garmin'],
  ['withings', 'withings'],
]);
export const makerOf = (c: Request): Maker =>
  MAKERS.get(c.req.param('maker')) ?? refuseWith('There is no such provider.', 404);

export interface Watch {
  client_id: string;
  /** The secret itself opens nothing here, so it isn't kept. */
  has_secret: 0 | 1;
  redirect_uri: string;
  /** Taken away at the maker's, it is missed only with the next sync. */
  access: 'given' | 'taken away' | null;
  synced_at: number | null;
}
const NEW: Watch = {
  client_id: '',
  has_secret: 0,
  redirect_uri: '',
  access: null,
  synced_at: null,
};

/** Somebody is at a maker's page, and comes back from there. */
interface Away {
  owner: number;
  maker: Maker;
  isPhone: boolean;
}

/** What links people with the makers of their watches and scales. */
export class Watches {
  readonly away = new Waiting<Away>();

  constructor(readonly sql: Sql) {}

  get(owner: number, maker: Maker): Watch {
    return this.sql.get('SELECT * FROM watches WHERE owner = ? AND maker = ?', owner, maker) ?? NEW;
  }

  change(owner: number, maker: Maker, changes: Partial<Watch>): void {
    const watch = { ...this.get(owner, maker), ...changes };
    this.sql.run(
      `INSERT OR REPLACE INTO watches
         (owner, maker, client_id, has_secret, redirect_uri, access, synced_at)
       VALUES (?, ?, ?, ?, ?, ?, ?)`,
      owner,
      maker,
      watch.client_id,
      watch.has_secret,
      watch.redirect_uri,
      watch.access,
      watch.synced_at,
    );
  }

  /** A maker who refuses says so once; from then on there is no link. */
  checkAccess(owner: number, maker: Maker): void {
    const { access } = this.get(owner, maker);
    if (access === 'given') return;
    this.change(owner, maker, { access: null });
    refuseWith(access ? 'Access was revoked.' : 'Not connected.', 401);
  }
}
