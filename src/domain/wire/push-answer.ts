/** The server's answer about one row. */
export interface PushedEntry<ServerId = number> {
  client_id?: number | null;
  /** Missing if the row was deleted before the server ever had it. */
  server_id?: ServerId | null;
  /** When the record was changed, as the server counts it. */
  updated_at?: string;
  /** The server's own version, if that is the one that counts. */
  row?: object;
}

/**
 * The accepted rows, by the server's names for the tables. Tables to which nothing was sent are
 * missing.
 */
export interface PushAnswer {
  taken: { [table: string]: PushedEntry[] | undefined };
  /** Tables that the server has refused, each with its reason. The other tables were accepted. */
  refused: Map<string, string>;
}

/** The server may leave these tables out of its answer. */
const SILENT = ['wellness', 'settings'];

/**
 * Reads and checks the whole answer before anything is done with it. For each table it contains a
 * list, or `{error}`, which `reasonIn` puts into the person's language.
 */
export function readPushAnswer(
  sent: { [table: string]: unknown[] },
  answer: unknown,
  reasonIn: (refusal: unknown) => string,
): PushAnswer {
  const said = (answer ?? {}) as {
    [table: string]: unknown;
    tables?: { [table: string]: unknown };
  };
  const read: PushAnswer = { taken: {}, refused: new Map() };
  for (const [table, rows] of Object.entries(sent)) {
    if (!rows.length) continue;
    const entries = (said.tables ?? said)[table] ?? (SILENT.includes(table) ? [] : undefined);
    if (Array.isArray(entries)) read.taken[table] = entries;
    else read.refused.set(table, reasonIn(entries));
  }
  return read;
}
