import { randomBytes } from 'node:crypto';
import { DAY, HOUR } from '@/domain/lengths-of-time';
import type { Account } from './accounts';
import type { Sql } from './database';
import { refuse } from './input';
import { digest } from './passwords';
import { stamp } from './times';

/** How long each kind of link is valid. */
const LASTS = { invite: 7 * DAY, reset: HOUR };
export type OneTimeLinkKind = keyof typeof LASTS;

interface Link {
  digest: string;
  kind: OneTimeLinkKind;
  account: number | null;
  role: Account['role'] | null;
  email: string | null;
  expires_at: number;
}
type Purpose = Partial<Pick<Link, 'account' | 'role' | 'email'>>;

/** Links that let somebody do one thing once: make an account, or set a new password. */
export class OneTimeLinks {
  constructor(readonly sql: Sql) {}

  /** Returns the token of the new link. The database has only its digest. */
  make(kind: OneTimeLinkKind, { account = null, role = null, email = null }: Purpose): string {
    const token = randomBytes(24).toString('base64url');
    this.sql.run('DELETE FROM one_time_links WHERE expires_at < ?', Date.now());
    this.sql.run(
      `INSERT INTO one_time_links (digest, kind, account, role, email, expires_at)
       VALUES (?, ?, ?, ?, ?, ?)`,
      digest(token),
      kind,
      account,
      role,
      email,
      Date.now() + LASTS[kind],
    );
    return token;
  }

  find(kind: OneTimeLinkKind, token: string): Link {
    return (
      this.sql.get<Link>(
        'SELECT * FROM one_time_links WHERE digest = ? AND kind = ? AND expires_at > ?',
        digest(token),
        kind,
        Date.now(),
      ) ?? refuse('server.link_ended', 404)
    );
  }

  /**
   * Uses a link up. This belongs into the transaction that does what the link allows, so that only
   * one of two people who use it at once succeeds.
   */
  useUp({ kind, digest }: Link): void {
    if (!this.#remove(kind, digest)) refuse('server.link_used', 409);
  }

  /**
   * Returns the invitations that are still open. `token` is only a digest: with it an invitation
   * can be taken back, but not accepted.
   */
  invitations() {
    return this.sql
      .all<Link>(
        `SELECT * FROM one_time_links WHERE kind = 'invite' AND expires_at > ? ORDER BY expires_at`,
        Date.now(),
      )
      .map(({ digest, email, role, expires_at }) => {
        return { token: digest, email: email ?? '', role, expires_at: stamp(expires_at) };
      });
  }
  takeBack(token: string): void {
    if (!this.#remove('invite', token)) refuse('server.invitation_ended', 404);
  }

  #remove = (kind: OneTimeLinkKind, digest: string): boolean =>
    this.sql.run('DELETE FROM one_time_links WHERE digest = ? AND kind = ?', digest, kind).changes >
    0;
}
