import { jsonValue } from './json';

export interface WireSetting {
  key: string;
  value: unknown;
  updated_at: string;
  deleted_at?: string | null;
}
export interface SettingRow extends WireSetting {
  value: string | null;
}

/**
 * Returns the text for a setting's column. A text from the server stays as it is, even if it isn't
 * JSON.
 */
export const settingColumn = (value: unknown): string | null =>
  typeof value === 'string' ? value : JSON.stringify(value ?? null);

export const settingToPush = (row: SettingRow) => ({
  key: row.key,
  value: jsonValue(row.value),
  updated_at: row.updated_at,
  deleted_at: row.deleted_at ?? null,
});
