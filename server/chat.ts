import type { Sql } from './database';

interface Row {
  id: number;
  role: string;
  content: string;
  changed_at: number;
}

/** Returns a message as clients get it. Its time is UTC without a "Z", which clients add. */
const messageOf = ({ id, role, content, changed_at }: Row) => ({
  id,
  role,
  content,
  created_at: new Date(changed_at).toISOString().slice(0, -1),
});

/** What somebody and their assistant have said to each other. */
export class Chat {
  constructor(readonly sql: Sql) {}

  /** Returns the messages since a time, the oldest first. */
  since(owner: number, since = 0) {
    return this.sql
      .all<Row>('SELECT * FROM chat WHERE owner = ? AND changed_at > ? ORDER BY id', owner, since)
      .map(messageOf);
  }

  add(owner: number, role: string, content: string, now: number) {
    const { id } = this.sql.run(
      'INSERT INTO chat (owner, role, content, changed_at) VALUES (?, ?, ?, ?)',
      owner,
      role,
      content,
      now,
    );
    return messageOf({ id, role, content, changed_at: now });
  }

  erase(owner: number): void {
    this.sql.run('DELETE FROM chat WHERE owner = ?', owner);
  }
}
