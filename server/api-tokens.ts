import { randomBytes } from 'node:crypto';
import { MINUTE } from '@/domain/lengths-of-time';
import type { Sql } from './database';
import { refuse } from './input';
import { digest } from './passwords';
import { stamp } from './times';

interface Row {
  id: number;
  owner: number;
  name: string;
  scopes: string;
  expires_at: number | null;
  last_used_at: number | null;
}

const shown = ({ id, name, scopes, expires_at, last_used_at }: Row) => ({
  id,
  name,
  scopes: JSON.parse(scopes) as string[],
  expires_at: expires_at && stamp(expires_at),
  last_used_at: last_used_at && stamp(last_used_at),
});

/** Tokens with which other programs read a person's data. The server stores only their digests. */
export class ApiTokens {
  constructor(readonly sql: Sql) {}

  of = (owner: number) =>
    this.sql.all<Row>('SELECT * FROM api_tokens WHERE owner = ? ORDER BY id', owner).map(shown);

  create(owner: number, name: string, scopes: string[], expires_at: number | null) {
    const raw = `zvt_${randomBytes(32).toString('base64url')}`;
    const { id } = this.sql.run(
      'INSERT INTO api_tokens (owner, digest, name, scopes, expires_at) VALUES (?, ?, ?, ?, ?)',
      owner,
      digest(raw),
      name,
      JSON.stringify(scopes),
      expires_at,
    );
    return { raw, token: this.of(owner).find((token) => token.id === id)! };
  }

  revoke(owner: number, id: number): void {
    const { changes } = this.sql.run(
      'DELETE FROM api_tokens WHERE owner = ? AND id = ?',
      owner,
      id,
    );
    if (!changes) refuse('server.token_gone', 404);
  }

  /**
   * Returns whose token it is and what it gives access to, or undefined if it isn't valid any more.
   */
  use(raw: string): { owner: number; scopes: string[] } | undefined {
    const now = Date.now();
    const row = this.sql.get<Row>(
      `SELECT * FROM api_tokens WHERE digest = ? AND coalesce(expires_at > ?, TRUE)
       AND owner IN (SELECT id FROM administrators)`,
      digest(raw),
      now,
    );
    if (!row) return undefined;
    // A busy program sends many requests, so the last use of its token is stored only once a minute.
    if (now - (row.last_used_at ?? 0) > MINUTE)
      this.sql.run('UPDATE api_tokens SET last_used_at = ? WHERE id = ?', now, row.id);
    return { owner: row.owner, scopes: JSON.parse(row.scopes) };
  }
}
