/** What a server says of one row that it was sent. */
export interface PushedEntry<ServerId = number> {
  client_id?: number | null;
  /** None for a row that was deleted before the server ever had it. */
  server_id?: ServerId | null;
  /** Its own version, where that counts and not the one sent. */
  row?: object;
}

/** By the server's names for the tables; those that it was sent nothing of are missing. */
export interface PushAnswer {
  taken: { [table: string]: PushedEntry[] | undefined };
  /** Why it took nothing of a table. The others went through. */
  refused: Map<string, string>;
}

/** Of these tables a server need not say anything. */
const SILENT = ['wellness', 'settings'];

/** Reads a whole answer before anything is done with it: a list for each table, or `{error}`. */
export function readPushAnswer(sent: { [table: string]: unknown[] }, answer: unknown): PushAnswer {
  const said = (answer ?? {}) as {
    [table: string]: unknown;
    tables?: { [table: string]: unknown };
  };
  const read: PushAnswer = { taken: {}, refused: new Map() };
  for (const [table, rows] of Object.entries(sent)) {
    if (!rows.length) continue;
    const entries = (said.tables ?? said)[table] ?? (SILENT.includes(table) ? [] : undefined);
    const error = (entries as { error?: unknown } | undefined)?.error;
    if (Array.isArray(entries)) read.taken[table] = entries;
    else read.refused.set(table, String(error || 'The answer is incomplete.'));
  }
  return read;
}
