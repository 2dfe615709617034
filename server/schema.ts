/**
 * Foods, meals, activity and fasts have the same columns: the record as JSON, and what is needed to
 * merge it.
 */
const records = (table: string) => `
CREATE TABLE ${table} (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  owner INTEGER NOT NULL,
  record TEXT NOT NULL,
  visibility TEXT NOT NULL DEFAULT 'private',
  shared_with TEXT NOT NULL DEFAULT '[]',
  created_at TEXT NOT NULL,
  updated_at INTEGER NOT NULL,
  deleted_at INTEGER,
  changed_at INTEGER NOT NULL
);
CREATE INDEX ${table}_changed ON ${table} (owner, changed_at);`;

/**
 * The whole schema, with one script for each version. People's databases were made by these scripts:
 * add a new one at the end, and never change an old one. A new part of a day needs one, too. For a
 * list it is `ALTER TABLE diary ADD COLUMN … TEXT NOT NULL DEFAULT '[]'`.
 *
 * `owner` is the id of an account, or 0 on a server without accounts. `updated_at` says when a
 * person changed something, and the later change wins. `changed_at` says when this server heard of
 * it, and a pull returns what has changed since the last one. Both are milliseconds of the server's
 * clock.
 */
export const versions = [
  `
CREATE TABLE clock (at INTEGER NOT NULL);
INSERT INTO clock VALUES (0);
CREATE TABLE config (key TEXT PRIMARY KEY, value TEXT NOT NULL) WITHOUT ROWID;

CREATE TABLE accounts (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  username TEXT NOT NULL UNIQUE COLLATE NOCASE,
  password TEXT,
  role TEXT NOT NULL,
  full_name TEXT,
  nickname TEXT,
  email TEXT,
  avatar_url TEXT,
  birthday TEXT,
  gender TEXT,
  created_at TEXT NOT NULL
);
CREATE TABLE sessions (
  token TEXT PRIMARY KEY,
  account INTEGER NOT NULL REFERENCES accounts ON DELETE CASCADE,
  csrf TEXT NOT NULL,
  expires_at INTEGER,
  provider INTEGER,
  id_token TEXT
) WITHOUT ROWID;
CREATE TABLE sign_in_providers (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  display_name TEXT NOT NULL,
  issuer_url TEXT NOT NULL,
  client_id TEXT NOT NULL,
  client_secret TEXT,
  scope TEXT NOT NULL DEFAULT 'openid profile email',
  token_endpoint_auth_method TEXT NOT NULL DEFAULT 'client_secret_post',
  admin_group_claim TEXT,
  admin_group_value TEXT,
  auto_link_verified_email INTEGER NOT NULL DEFAULT 0,
  auto_register_new_users INTEGER NOT NULL DEFAULT 0,
  is_active INTEGER NOT NULL DEFAULT 1,
  logo_url TEXT
);
CREATE TABLE sign_in_links (
  provider INTEGER NOT NULL REFERENCES sign_in_providers ON DELETE CASCADE,
  subject TEXT NOT NULL,
  account INTEGER NOT NULL REFERENCES accounts ON DELETE CASCADE,
  PRIMARY KEY (provider, subject)
) WITHOUT ROWID;

${['foods', 'meals', 'activity', 'fasts'].map(records).join('\n')}
CREATE INDEX foods_barcode ON foods (owner, ltrim(json_extract(record, '$.barcode'), ' 0'));
CREATE INDEX foods_source ON foods (owner, json_extract(record, '$.source_external_id'));
CREATE INDEX meals_source ON meals (owner, json_extract(record, '$.source_external_id'));
CREATE INDEX activity_date ON activity (owner, json_extract(record, '$.date'));
CREATE TABLE client_keys (
  owner INTEGER NOT NULL,
  table_name TEXT NOT NULL,
  key TEXT NOT NULL,
  id INTEGER NOT NULL,
  PRIMARY KEY (owner, table_name, key)
) WITHOUT ROWID;

CREATE TABLE diary (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  owner INTEGER NOT NULL,
  date TEXT NOT NULL,
  items TEXT NOT NULL DEFAULT '[]',
  water TEXT NOT NULL DEFAULT '[]',
  body_stats TEXT NOT NULL DEFAULT '{}',
  body_stats_at TEXT NOT NULL DEFAULT '{}',
  notes TEXT,
  notes_updated_at TEXT,
  completed_at TEXT,
  completed_meals TEXT NOT NULL DEFAULT '[]',
  marked_at TEXT NOT NULL DEFAULT '{}',
  deleted_at INTEGER,
  changed_at INTEGER NOT NULL,
  UNIQUE (owner, date)
);
CREATE INDEX diary_changed ON diary (owner, changed_at);
CREATE TABLE diary_tombstones (
  owner INTEGER NOT NULL,
  date TEXT NOT NULL,
  kind TEXT NOT NULL,
  uuid TEXT NOT NULL,
  changed_at INTEGER NOT NULL,
  PRIMARY KEY (owner, date, kind, uuid)
) WITHOUT ROWID;
CREATE INDEX diary_tombstones_changed ON diary_tombstones (owner, changed_at);

CREATE TABLE settings (
  owner INTEGER NOT NULL,
  key TEXT NOT NULL,
  value TEXT NOT NULL,
  updated_at INTEGER NOT NULL,
  deleted_at INTEGER,
  changed_at INTEGER NOT NULL,
  PRIMARY KEY (owner, key)
) WITHOUT ROWID;
CREATE TABLE celebrations (
  owner INTEGER NOT NULL,
  key TEXT NOT NULL,
  day TEXT NOT NULL,
  PRIMARY KEY (owner, key)
) WITHOUT ROWID;

CREATE TABLE wellness (
  owner INTEGER NOT NULL,
  date TEXT NOT NULL,
  source TEXT NOT NULL,
  metric_type TEXT NOT NULL,
  value REAL,
  metadata TEXT NOT NULL DEFAULT '{}',
  deleted_at INTEGER,
  changed_at INTEGER NOT NULL,
  PRIMARY KEY (owner, metric_type, date, source)
) WITHOUT ROWID;
CREATE INDEX wellness_changed ON wellness (owner, changed_at);
CREATE TABLE workouts (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  owner INTEGER NOT NULL,
  source TEXT NOT NULL,
  source_id TEXT NOT NULL,
  date TEXT NOT NULL,
  record TEXT NOT NULL,
  deleted_at INTEGER,
  changed_at INTEGER NOT NULL,
  UNIQUE (owner, source, source_id)
);
CREATE INDEX workouts_changed ON workouts (owner, changed_at);
`,
  // For existing accounts this stays empty, because nobody knows who entered their addresses.
  'ALTER TABLE accounts ADD COLUMN vouched_email TEXT;',
  `
CREATE TABLE chat (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  owner INTEGER NOT NULL,
  role TEXT NOT NULL,
  content TEXT NOT NULL,
  changed_at INTEGER NOT NULL
);
CREATE INDEX chat_changed ON chat (owner, changed_at);
`,
  `
CREATE TABLE watches (
  owner INTEGER NOT NULL,
  maker TEXT NOT NULL,
  client_id TEXT NOT NULL DEFAULT '',
  has_secret INTEGER NOT NULL DEFAULT 0,
  redirect_uri TEXT NOT NULL DEFAULT '',
  access TEXT,
  synced_at INTEGER,
  PRIMARY KEY (owner, maker)
) WITHOUT ROWID;
`,
  // A link now has an id, so that its person can remove it.
  `
ALTER TABLE sign_in_links RENAME TO links_before;
CREATE TABLE sign_in_links (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  provider INTEGER NOT NULL REFERENCES sign_in_providers ON DELETE CASCADE,
  subject TEXT NOT NULL,
  account INTEGER NOT NULL REFERENCES accounts ON DELETE CASCADE,
  last_login_at TEXT,
  UNIQUE (provider, subject)
);
INSERT INTO sign_in_links (provider, subject, account)
  SELECT provider, subject, account FROM links_before;
DROP TABLE links_before;
`,
  // The server stores only the digest of a link. `account` is the one whose password the link
  // resets.
  `
CREATE TABLE one_time_links (
  digest TEXT PRIMARY KEY,
  kind TEXT NOT NULL,
  account INTEGER REFERENCES accounts ON DELETE CASCADE,
  role TEXT,
  email TEXT,
  expires_at INTEGER NOT NULL
) WITHOUT ROWID;
`,
  // `environment` names the variables that describe the provider. Secrets were stored as plain
  // text, so they are deleted and have to be entered again.
  `
ALTER TABLE sign_in_providers ADD COLUMN redirect_uris TEXT NOT NULL DEFAULT '[]';
ALTER TABLE sign_in_providers ADD COLUMN environment TEXT;
UPDATE sign_in_providers SET client_secret = NULL;
`,
  // Only administrators can revoke tokens and webhooks. So those of somebody who no longer is one
  // are deleted.
  `
CREATE TABLE api_tokens (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  owner INTEGER NOT NULL,
  digest TEXT NOT NULL UNIQUE,
  name TEXT NOT NULL,
  scopes TEXT NOT NULL,
  expires_at INTEGER,
  last_used_at INTEGER
);
CREATE TABLE webhooks (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  owner INTEGER NOT NULL,
  url TEXT NOT NULL,
  events TEXT NOT NULL,
  secret TEXT NOT NULL,
  enabled INTEGER NOT NULL DEFAULT 1,
  last_delivery_at INTEGER,
  last_delivery_status TEXT,
  last_delivery_error TEXT
);
CREATE VIEW administrators AS
  SELECT id FROM accounts WHERE role = 'admin'
  UNION ALL SELECT 0 WHERE NOT EXISTS (SELECT 1 FROM accounts);
CREATE TRIGGER administrator_no_more AFTER UPDATE OF role ON accounts WHEN new.role <> 'admin'
BEGIN
  DELETE FROM api_tokens WHERE owner = new.id;
  DELETE FROM webhooks WHERE owner = new.id;
END;
CREATE TABLE reached_goals (
  owner INTEGER NOT NULL,
  date TEXT NOT NULL,
  metric TEXT NOT NULL,
  PRIMARY KEY (owner, date, metric)
) WITHOUT ROWID;
CREATE TABLE shared_before (
  owner INTEGER NOT NULL,
  key TEXT NOT NULL,
  value TEXT NOT NULL,
  PRIMARY KEY (owner, key)
) WITHOUT ROWID;
`,
  // The old table had only watches that were made up. `access` is encrypted, and null once the
  // provider has ended it.
  `
DROP TABLE watches;
CREATE TABLE wellness_apps (
  owner INTEGER NOT NULL,
  source TEXT NOT NULL,
  client_id TEXT NOT NULL,
  client_secret TEXT NOT NULL,
  redirect_uri TEXT NOT NULL,
  PRIMARY KEY (owner, source)
) WITHOUT ROWID;
CREATE TABLE wellness_links (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  owner INTEGER NOT NULL,
  source TEXT NOT NULL,
  access TEXT,
  names TEXT NOT NULL,
  trouble TEXT,
  synced_at INTEGER,
  scheduled_at INTEGER NOT NULL,
  days_read INTEGER NOT NULL DEFAULT 0,
  UNIQUE (owner, source)
);
CREATE TABLE wellness_days (
  link INTEGER NOT NULL REFERENCES wellness_links ON DELETE CASCADE,
  date TEXT NOT NULL,
  is_due INTEGER NOT NULL,
  PRIMARY KEY (link, date)
) WITHOUT ROWID;
`,
  // Meals that were copied from somebody else still refer to that person's foods. Such references
  // are removed.
  `
CREATE TEMP VIEW ingredients AS
  SELECT meals.id AS meal, item.key AS place, item.value,
    coalesce(item.value ->> '$.food_server_id', item.value ->> '$.id') AS food,
    coalesce(item.value ->> '$.is_recipe', 0) OR item.value ->> '$.items' IS NOT NULL AS is_meal,
    meals.owner
  FROM main.meals, json_each(meals.record, '$.items') AS item
  WHERE meals.record <> 'null';
CREATE TEMP TABLE theirs AS
  SELECT meal, place FROM ingredients
  WHERE NOT is_meal AND EXISTS
      (SELECT 1 FROM foods WHERE id = food AND foods.owner <> ingredients.owner)
    OR is_meal AND EXISTS
      (SELECT 1 FROM meals WHERE id = food AND meals.owner <> ingredients.owner);
UPDATE clock SET at = at + 1;
UPDATE meals SET changed_at = (SELECT at FROM clock), record = json_set(record, '$.items', (
  SELECT json_group_array(json(value)) FROM (
    SELECT CASE WHEN EXISTS (SELECT 1 FROM theirs WHERE meal = meals.id AND theirs.place = ingredients.place)
      THEN json_remove(value, '$.id', '$.server_id', '$.food_server_id', '$.food_device')
      ELSE value END AS value
    FROM ingredients WHERE ingredients.meal = meals.id ORDER BY place)))
WHERE id IN (SELECT meal FROM theirs);
DROP TABLE theirs;
DROP VIEW ingredients;
`,
  // Each start of a server has a name. `until` is the time at which it ended. All earlier starts
  // share the empty name.
  `
CREATE TABLE starts (name TEXT PRIMARY KEY, until INTEGER) WITHOUT ROWID;
INSERT INTO starts SELECT '', at FROM clock;
ALTER TABLE wellness ADD COLUMN updated_at INTEGER NOT NULL DEFAULT 0;
ALTER TABLE workouts ADD COLUMN updated_at INTEGER NOT NULL DEFAULT 0;
UPDATE wellness SET updated_at = changed_at;
UPDATE workouts SET updated_at = changed_at;
`,
  // Records are recognised by their time of creation and, if several have the same, by their name.
  `
CREATE INDEX foods_made ON foods (owner, created_at, record ->> '$.name');
CREATE INDEX meals_made ON meals (owner, created_at, record ->> '$.name');
CREATE INDEX activity_made ON activity (owner, created_at, record ->> '$.name');
CREATE INDEX fasts_made ON fasts (owner, created_at);
CREATE INDEX client_keys_of ON client_keys (owner, table_name, id);
`,
  // Without row ids, each look-up read a large setting whole, only to compare its key.
  `
ALTER TABLE settings RENAME TO settings_before;
CREATE TABLE settings (
  owner INTEGER NOT NULL,
  key TEXT NOT NULL,
  value TEXT NOT NULL,
  updated_at INTEGER NOT NULL,
  deleted_at INTEGER,
  changed_at INTEGER NOT NULL,
  PRIMARY KEY (owner, key)
);
INSERT INTO settings SELECT * FROM settings_before;
DROP TABLE settings_before;
`,
  // When the fields of edited entries were edited.
  `
ALTER TABLE diary ADD COLUMN edited_at TEXT NOT NULL DEFAULT '{}';
`,
];

/** Tables of what gives other programs access to a person's data. */
export const programAccess = ['api_tokens', 'webhooks'];

/** Tables of what gives this server access to a person's data elsewhere. */
export const links = ['wellness_apps', 'wellness_links'];

/** All tables with people's own data. Their column `owner` says whose it is. */
export const personal = [
  ...programAccess,
  ...links,
  'foods',
  'meals',
  'activity',
  'fasts',
  'client_keys',
  'diary',
  'diary_tombstones',
  'settings',
  'celebrations',
  'wellness',
  'workouts',
  'chat',
  'reached_goals',
  'shared_before',
];
