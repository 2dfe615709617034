import type { Sql } from './database';

/** Settings of the whole server, stored as texts. */
export class Config {
  constructor(readonly sql: Sql) {}

  get(key: string): string | undefined {
    return this.sql.get<{ value: string }>('SELECT value FROM config WHERE key = ?', key)?.value;
  }
  set(key: string, value: string): void {
    this.sql.run('INSERT OR REPLACE INTO config (key, value) VALUES (?, ?)', key, value);
  }
  forget(key: string): void {
    this.sql.run('DELETE FROM config WHERE key = ?', key);
  }
  /** Returns the stored value. If there is none yet, `make` gives one, which is then stored. */
  once(key: string, make: () => string): string {
    this.sql.run('INSERT OR IGNORE INTO config (key, value) VALUES (?, ?)', key, make());
    return this.get(key)!;
  }
}
