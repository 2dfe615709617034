/*
 * Builds the SQL that creates the phone's tables and indexes, and lists the columns that older
 * databases still need. The order of use matters: the tables come first, then the added columns
 * with the SQL that fills them, and `indexes` last, because some of those name added columns.
 * Fragments such as `rowState` are pasted into several tables, so one edit changes all of these.
 * The exported conditions also serve as the WHERE of partial indexes. SQLite uses such an index
 * only if a query's condition implies that of the index, so queries should take the same constant
 * instead of rewording it.
 */
import { eachList, type DayContent, type DayTimes } from '@/domain/records';

/**
 * The tables of `zelvora_local`. The plugin splits the script at each ";" at the end of a line.
 * Columns that an earlier version lacked are also listed in `addedColumns`.
 */
const rowState = `
  updated_at TEXT DEFAULT (datetime('now')),
  deleted_at TEXT DEFAULT NULL,
  sync_status TEXT DEFAULT 'synced'`;

/**
 * These columns are shared by `foods` and `meals`. The text ends without a comma, so each place of
 * use writes a comma before and after it. A change here reaches new databases only, and existing
 * ones get these columns through `addedColumns`, where `foods` has them spread over two entries
 * and `meals` has them in one. The two counters can be NOT NULL there too because they have a
 * default: SQLite refuses to add a NOT NULL column whose default is NULL.
 */
const usage = `
  favorite INTEGER NOT NULL DEFAULT 0,
  usage_count INTEGER NOT NULL DEFAULT 0,
  last_used_at TEXT DEFAULT NULL,
  source_app TEXT DEFAULT NULL,
  source_external_id TEXT DEFAULT NULL,
  source_url TEXT DEFAULT NULL`;

/**
 * IF NOT EXISTS leaves an existing table as it is, so a new column must also go into
 * `addedColumns`, and an index on such a column into `indexes`. AUTOINCREMENT keeps the highest id
 * in `sqlite_sequence`, even after rows are deleted. Restoring a backup reads it there to tell
 * which old ids were never used: if it is 40, a record may keep id 41 but not 12. The UNIQUE
 * constraints are needed by upserts, since ON CONFLICT fails without a constraint on exactly those
 * columns, as with `user_id, key` in `user_settings`.
 */
export const schema = `
CREATE TABLE IF NOT EXISTS foods (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  server_id INTEGER,
  user_id INTEGER DEFAULT 1,
  name TEXT NOT NULL,
  brand TEXT,
  nutrition TEXT DEFAULT '{}',
  portion REAL DEFAULT 100,
  unit TEXT DEFAULT 'g',
  img_url TEXT,
  notes TEXT,
  category TEXT,
  categories TEXT DEFAULT NULL,
  barcode TEXT,
  visibility TEXT NOT NULL DEFAULT 'private',
  source_id INTEGER,
  nutrition_basis TEXT DEFAULT NULL,
  alt_units TEXT DEFAULT NULL,
  density_g_ml REAL DEFAULT NULL,${usage},
  created_at TEXT DEFAULT (datetime('now')),${rowState}
);
CREATE TABLE IF NOT EXISTS meals (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  server_id INTEGER,
  user_id INTEGER DEFAULT 1,
  name TEXT NOT NULL,
  nutrition TEXT DEFAULT '{}',
  items TEXT DEFAULT '[]',
  img_url TEXT,
  notes TEXT,
  categories TEXT DEFAULT NULL,
  is_recipe INTEGER DEFAULT 0,
  portion REAL DEFAULT 100,
  unit TEXT DEFAULT 'g',
  servings INTEGER DEFAULT 1,
  visibility TEXT NOT NULL DEFAULT 'private',
  source_id INTEGER,${usage},
  import_warnings TEXT DEFAULT NULL,
  created_at TEXT DEFAULT (datetime('now')),${rowState}
);
CREATE TABLE IF NOT EXISTS diary (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  server_id INTEGER,
  user_id INTEGER DEFAULT 1,
  date TEXT NOT NULL,
  items TEXT DEFAULT '[]',
  edited_at TEXT DEFAULT NULL,
  body_stats TEXT DEFAULT '{}',
  heard_body_stats TEXT DEFAULT NULL,
  body_stats_at TEXT DEFAULT NULL,
  water TEXT DEFAULT '[]',
  notes TEXT DEFAULT NULL,
  notes_updated_at TEXT DEFAULT NULL,
  notes_dirty INTEGER DEFAULT 0,
  completed_at TEXT DEFAULT NULL,
  completed_meals TEXT DEFAULT NULL,
  marked_at TEXT DEFAULT NULL,${rowState},
  UNIQUE (date, user_id)
);
CREATE TABLE IF NOT EXISTS diary_tombstones (
  user_id INTEGER DEFAULT 1,
  date TEXT NOT NULL,
  kind TEXT NOT NULL,
  uuid TEXT NOT NULL,
  deleted_at TEXT NOT NULL DEFAULT (datetime('now')),
  sync_status TEXT DEFAULT 'synced',
  PRIMARY KEY (user_id, date, kind, uuid)
);
CREATE INDEX IF NOT EXISTS idx_diary_tombstones_user_date ON diary_tombstones (user_id, date);
CREATE TABLE IF NOT EXISTS diary_completion_ops (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  user_id INTEGER DEFAULT 1,
  date TEXT NOT NULL,
  slot INTEGER,
  completed INTEGER NOT NULL,
  at TEXT,
  created_at TEXT DEFAULT (datetime('now'))
);
CREATE TABLE IF NOT EXISTS wellness_data (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  user_id INTEGER DEFAULT 1,
  date TEXT NOT NULL,
  source TEXT NOT NULL DEFAULT 'health_connect',
  metric_type TEXT NOT NULL,
  value REAL,
  metadata TEXT DEFAULT '{}',
  synced_at TEXT DEFAULT (datetime('now')),
  sync_status TEXT DEFAULT 'pending',
  UNIQUE (user_id, date, source, metric_type)
);
CREATE TABLE IF NOT EXISTS workouts (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  server_id INTEGER,
  user_id INTEGER DEFAULT 1,
  source TEXT NOT NULL DEFAULT 'fitbit',
  source_id TEXT NOT NULL,
  date TEXT NOT NULL,
  activity_type TEXT,
  activity_name TEXT,
  start_time TEXT,
  duration_ms INTEGER,
  distance_km REAL,
  calories INTEGER,
  avg_hr INTEGER,
  max_hr INTEGER,
  steps INTEGER,
  has_gps INTEGER DEFAULT 0,
  gps_data TEXT,
  synced_at TEXT DEFAULT (datetime('now')),
  updated_at TEXT DEFAULT (datetime('now')),
  sync_status TEXT DEFAULT 'synced',
  UNIQUE (user_id, source, source_id)
);
CREATE INDEX IF NOT EXISTS idx_workouts_user_date ON workouts (user_id, date);
CREATE TABLE IF NOT EXISTS user_settings (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  user_id INTEGER DEFAULT 1,
  key TEXT NOT NULL,
  value TEXT,${rowState},
  UNIQUE (user_id, key)
);
CREATE TABLE IF NOT EXISTS sync_meta (key TEXT PRIMARY KEY, value TEXT);
CREATE TABLE IF NOT EXISTS sync_log (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  synced_at TEXT DEFAULT (datetime('now')),
  direction TEXT NOT NULL,
  table_name TEXT NOT NULL,
  record_id INTEGER,
  status TEXT NOT NULL DEFAULT 'ok',
  error TEXT
);
CREATE TABLE IF NOT EXISTS activity_log (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  server_id INTEGER,
  user_id INTEGER DEFAULT 1,
  date TEXT NOT NULL,
  name TEXT NOT NULL,
  kcal INTEGER NOT NULL,
  duration_min INTEGER,
  distance TEXT,
  source TEXT NOT NULL DEFAULT 'manual_form',
  met REAL DEFAULT NULL,
  is_template INTEGER DEFAULT 0,
  created_at TEXT DEFAULT (datetime('now')),${rowState}
);
CREATE INDEX IF NOT EXISTS idx_activity_user_date ON activity_log (user_id, date);
CREATE INDEX IF NOT EXISTS idx_activity_sync ON activity_log (sync_status);
CREATE TABLE IF NOT EXISTS fasts (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  server_id INTEGER,
  user_id INTEGER DEFAULT 1,
  start_at TEXT NOT NULL,
  end_at TEXT,
  goal_hours REAL NOT NULL DEFAULT 16,
  notes TEXT,
  created_at TEXT DEFAULT (datetime('now')),${rowState}
);
CREATE INDEX IF NOT EXISTS idx_fasts_user_start ON fasts (user_id, start_at);
CREATE INDEX IF NOT EXISTS idx_fasts_active ON fasts (user_id, end_at);
CREATE INDEX IF NOT EXISTS idx_fasts_sync ON fasts (sync_status);
CREATE INDEX IF NOT EXISTS idx_fasts_server ON fasts (server_id);
CREATE INDEX IF NOT EXISTS idx_foods_user ON foods (user_id);
CREATE INDEX IF NOT EXISTS idx_foods_server ON foods (server_id);
CREATE INDEX IF NOT EXISTS idx_meals_user ON meals (user_id);
CREATE INDEX IF NOT EXISTS idx_meals_server ON meals (server_id);
CREATE INDEX IF NOT EXISTS idx_diary_user_date ON diary (user_id, date);
CREATE INDEX IF NOT EXISTS idx_diary_server ON diary (server_id);
CREATE INDEX IF NOT EXISTS idx_wellness_user_date ON wellness_data (user_id, date);
CREATE INDEX IF NOT EXISTS idx_foods_sync ON foods (sync_status);
CREATE INDEX IF NOT EXISTS idx_meals_sync ON meals (sync_status);
CREATE INDEX IF NOT EXISTS idx_diary_sync ON diary (sync_status);
`;

/**
 * Matches days with an entry whose food the server doesn't know. Quick entries have no food and are
 * very common, so they are left out.
 */
export const unlinkedDays = `instr(replace(items, '"quick_calories","food_server_id":null', ''),
  '"food_server_id":null') > 0`;

/** Matches nutrition with only one of salt and sodium, where the other can be computed. */
export const halfSalted = `iif(json_valid(nutrition), (coalesce(nutrition ->> '$.sodium', 0) > 0)
  <> (coalesce(nutrition ->> '$.salt', 0) > 0), 0)`;

/** Matches readings of devices that can't measure the value. */
export const emptyReadings = "source = 'health_connect' AND value = 0";

/** Matches workouts that were never sent, or have changed since. */
export const unsentWorkouts = "(server_id IS NULL OR sync_status = 'pending')";

/**
 * These indexes find the few rows that are often needed among very many. They depend on the added
 * columns.
 */
export const indexes = `
CREATE INDEX IF NOT EXISTS idx_foods_name ON foods (name COLLATE NOCASE);
CREATE INDEX IF NOT EXISTS idx_meals_name ON meals (name COLLATE NOCASE);
CREATE INDEX IF NOT EXISTS idx_foods_half_salted ON foods (id) WHERE ${halfSalted};
CREATE INDEX IF NOT EXISTS idx_meals_half_salted ON meals (id) WHERE ${halfSalted};
CREATE INDEX IF NOT EXISTS idx_diary_unlinked ON diary (id) WHERE ${unlinkedDays};
CREATE INDEX IF NOT EXISTS idx_wellness_pending ON wellness_data (id) WHERE sync_status = 'pending';
CREATE INDEX IF NOT EXISTS idx_wellness_empty ON wellness_data (metric_type) WHERE ${emptyReadings};
CREATE INDEX IF NOT EXISTS idx_workouts_server ON workouts (server_id);
CREATE INDEX IF NOT EXISTS idx_workouts_pending ON workouts (id) WHERE ${unsentWorkouts};
`;

/**
 * Columns that a database of an earlier version may lack, with the message for the log if adding
 * them fails.
 */
export const addedColumns: {
  /**
   * A table may have several entries, as `foods` has three, so go through the whole list instead
   * of looking for one entry by name. The columns of an entry share one message for the log, which
   * makes an entry a group of columns that belong together. The table itself must be created by
   * `schema` beforehand, because nothing here creates one.
   */
  table: string;
  /**
   * Maps each name to its type and default, within what SQLite allows for ADD COLUMN: no UNIQUE,
   * and no changing default such as datetime('now') once there are rows. Existing rows take the
   * default, so it also decides their state: old readings become 'pending' and are sent, while old
   * workouts become 'synced' and match `unsentWorkouts` only without a `server_id`. For `diary`,
   * `satisfies` stops the build if a field of a day has no column. The SQL that fills
   * `notes_dirty` also sets `notes_updated_at`, which has to exist by then.
   */
  columns: Record<string, string>;
  /** SQL that fills a new column in existing rows. */
  filled?: Record<string, string>;
  /**
   * Names the group of columns in words and ends with a colon, so that the error can follow it.
   * `diary` and `diary_completion_ops` share the same text, so only the error itself can tell them
   * apart. After a failure the columns may still be lacking, and then whatever names them fails
   * too: `idx_wellness_pending`, for example, can't be created while `wellness_data` has no
   * `sync_status`.
   */
  failure: string;
}[] = [
  {
    table: 'diary',
    columns: {
      ...eachList(() => "TEXT DEFAULT '[]'"),
      edited_at: 'TEXT DEFAULT NULL',
      body_stats: "TEXT DEFAULT '{}'",
      notes: 'TEXT DEFAULT NULL',
      completed_at: 'TEXT DEFAULT NULL',
      completed_meals: 'TEXT DEFAULT NULL',
      notes_updated_at: 'TEXT DEFAULT NULL',
      notes_dirty: 'INTEGER DEFAULT 0',
      heard_body_stats: 'TEXT DEFAULT NULL',
      body_stats_at: 'TEXT DEFAULT NULL',
      marked_at: 'TEXT DEFAULT NULL',
    } satisfies Record<keyof (DayContent & DayTimes), string> & Record<string, string>,
    filled: {
      notes_dirty: `UPDATE diary SET notes_dirty = 1,
        notes_updated_at = coalesce(notes_updated_at, updated_at)
        WHERE sync_status = 'pending' AND notes <> ''`,
      heard_body_stats: `UPDATE diary SET heard_body_stats = body_stats
        WHERE sync_status = 'synced' AND server_id IS NOT NULL`,
    },
    failure: 'diary.notes/completed_at migration skipped:',
  },
  {
    table: 'diary_completion_ops',
    columns: { at: 'TEXT' },
    failure: 'diary.notes/completed_at migration skipped:',
  },
  {
    table: 'foods',
    columns: {
      favorite: 'INTEGER NOT NULL DEFAULT 0',
      usage_count: 'INTEGER NOT NULL DEFAULT 0',
      last_used_at: 'TEXT DEFAULT NULL',
    },
    failure: 'foods favorites/usage migration skipped:',
  },
  {
    table: 'meals',
    columns: {
      favorite: 'INTEGER NOT NULL DEFAULT 0',
      usage_count: 'INTEGER NOT NULL DEFAULT 0',
      last_used_at: 'TEXT DEFAULT NULL',
      servings: 'INTEGER',
      source_app: 'TEXT DEFAULT NULL',
      source_external_id: 'TEXT DEFAULT NULL',
      source_url: 'TEXT DEFAULT NULL',
      import_warnings: 'TEXT DEFAULT NULL',
      categories: 'TEXT DEFAULT NULL',
    },
    failure: 'meals favorites/usage migration skipped:',
  },
  {
    table: 'foods',
    columns: {
      nutrition_basis: 'TEXT DEFAULT NULL',
      alt_units: 'TEXT DEFAULT NULL',
      density_g_ml: 'REAL DEFAULT NULL',
      source_app: 'TEXT DEFAULT NULL',
      source_external_id: 'TEXT DEFAULT NULL',
      source_url: 'TEXT DEFAULT NULL',
    },
    failure: 'foods OFF-units migration skipped:',
  },
  {
    table: 'foods',
    columns: { categories: 'TEXT DEFAULT NULL' },
    failure: 'foods categories migration skipped:',
  },
  {
    table: 'activity_log',
    columns: { met: 'REAL DEFAULT NULL', is_template: 'INTEGER DEFAULT 0' },
    failure: 'activity_log MET/template migration skipped:',
  },
  {
    table: 'wellness_data',
    columns: { sync_status: "TEXT DEFAULT 'pending'" },
    failure: 'wellness_data.sync_status migration skipped:',
  },
  {
    table: 'workouts',
    columns: { sync_status: "TEXT DEFAULT 'synced'" },
    failure: 'workouts.sync_status migration skipped:',
  },
];
