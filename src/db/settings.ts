import { settingColumn, type SettingRow, type WireSetting } from '@/domain/wire';
import { serverNowIso } from '@/platform/server-clock';
import { always, read, transaction, type Current } from './connection';
import { listed, writer } from './rows';

/** Returns the settings that the server doesn't have yet. */
export const dbGetPendingSettings = (): Promise<SettingRow[]> =>
  read((sql) =>
    sql.query(
      `SELECT key, value, updated_at, deleted_at FROM user_settings
       WHERE user_id = 1 AND sync_status = 'pending'`,
    ),
  );

export const dbGetSettingUpdatedAt = (key: string): Promise<string | null> =>
  read(async (sql) => {
    const [row] = await sql.query<{ updated_at: string | null }>(
      'SELECT updated_at FROM user_settings WHERE user_id = 1 AND key = ?',
      [key],
    );
    return row?.updated_at ?? null;
  });

const COLUMNS = ['user_id', 'key', 'value', 'updated_at', 'deleted_at', 'sync_status'] as const;
const change = writer('user_settings', 'user_id, key', COLUMNS);
const unsent = "user_settings.sync_status = 'pending'";
const take = writer('user_settings', 'user_id, key', COLUMNS, { unless: unsent });
/** A setting whose value stays the same keeps its time. */
const adopt = writer('user_settings', 'user_id, key', COLUMNS, {
  unless: `${unsent} OR user_settings.value IS excluded.value`,
});

type Values = Record<string, unknown>;

const rowsOf = (values: Values, updated_at: string, sync_status: string) =>
  Object.entries(values).map(([key, value]) => ({
    user_id: 1,
    key,
    value: JSON.stringify(value ?? null),
    updated_at,
    deleted_at: null,
    sync_status,
  }));

/**
 * Saves settings that were changed here. Returns the time, by which `dbMarkSettingsSynced`
 * recognises the change.
 */
export async function dbUpsertSettings(values: Values): Promise<string> {
  const now = serverNowIso();
  await transaction((sql) => sql.runAll([change(rowsOf(values, now, 'pending'))]));
  return now;
}
export const dbUpsertSetting = (key: string, value: unknown) => dbUpsertSettings({ [key]: value });

/** This time is earlier than any real change. */
const UNDATED = '1970-01-01T00:00:00.000+00:00';

/**
 * Saves values from the server, except those of settings that were changed here meanwhile. Their
 * times are unknown until the next pull.
 */
export const dbMirrorSettings = (values: Values) =>
  transaction((sql) => sql.runAll([adopt(rowsOf(values, UNDATED, 'synced'))]));
export const dbMirrorSetting = (key: string, value: unknown) => dbMirrorSettings({ [key]: value });

/** Dates changes back to the time of the backup that they come from. */
export const dbDateSettings = (keys: string[], updated_at: string) =>
  transaction((sql) =>
    sql.run(
      `UPDATE user_settings SET updated_at = ?
       WHERE sync_status = 'pending' AND key IN (SELECT value FROM json_each(?))`,
      [updated_at, listed(keys)],
    ),
  );

export const dbMarkSettingsSynced = (
  pushed: Pick<SettingRow, 'key' | 'updated_at'>[],
  current: Current = always,
) =>
  transaction(async (sql) => {
    if (!current()) return;
    await sql.run(
      `UPDATE user_settings SET sync_status = 'synced' FROM json_each(?) AS pushed
       WHERE user_settings.key = pushed.value ->> 0 AND updated_at = pushed.value ->> 1`,
      [listed(pushed.map(({ key, updated_at }) => [key, updated_at]))],
    );
  });

/** Saves settings from a pull, except those that were changed here. These are sent with the next push. */
export const dbUpsertSettingFromServer = (pulled: WireSetting[], current: Current = always) =>
  transaction(async (sql) => {
    if (!current()) return;
    const gone = pulled.filter((setting) => setting.deleted_at);
    const rows = pulled.filter((setting) => setting.key && !setting.deleted_at);
    await sql.runAll([
      {
        statement:
          'DELETE FROM user_settings WHERE user_id = 1 AND key IN (SELECT value FROM json_each(?))',
        values: [listed(gone.map(({ key }) => key))],
      },
      take(
        rows.map(({ key, value, updated_at }) => ({
          user_id: 1,
          key,
          value: settingColumn(value),
          updated_at,
          deleted_at: null,
          sync_status: 'synced',
        })),
      ),
    ]);
  });

/** Deletes all settings, even those that weren't sent yet. */
export const dbForgetSettings = () => transaction((sql) => sql.run('DELETE FROM user_settings'));
