import type { LocalId } from '../ids';
import type { DateKey } from '../records';
import { numberOrNull, toJson, type Cells } from './json';

/** The value of a metric on a day from one source, as the server sends it. */
export interface WireWellness {
  date: DateKey;
  source: string;
  metric_type: string;
  value: number | null;
  metadata?: Record<string, unknown> | string | null;
  synced_at?: string | null;
}
export interface WellnessRow extends WireWellness {
  id: LocalId;
  metadata: string | null;
  /** When it was measured here, or received from the server. */
  updated_at: string;
}

export const WELLNESS_COLUMNS = ['date', 'source', 'metric_type', 'value', 'metadata'] as const;

export const wellnessColumns = (reading: WireWellness) =>
  ({
    date: reading.date,
    source: reading.source,
    metric_type: reading.metric_type,
    value: numberOrNull(reading.value),
    metadata: toJson(reading.metadata, {}),
  }) satisfies Cells<typeof WELLNESS_COLUMNS>;

export const wellnessToPush = (row: WellnessRow) => ({
  ...wellnessColumns(row),
  updated_at: row.updated_at,
});
