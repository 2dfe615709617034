/*
 * Turns activities into columns of `activity_log`, and stored rows into entries or pushes; a push
 * runs the row through `activityColumns` again, so the same limits hold for what is sent.
 */
import { toNumber } from '../arithmetic';
import type { RowId } from '../ids';
import type { ActivityDraft, ActivityEntry, ActivitySource } from '../records';
import { zeroOrOne, numberOrNull, textOrNull, type Cells } from './json';
import { pushHead, pushTail, type RowState } from './push';

export interface WireActivity extends ActivityDraft {
  id?: RowId;
  created_at?: string;
  updated_at?: string;
  deleted_at?: string | null;
}

/**
 * Negative values become 0 and fractions are rounded, so -4 gives 0 and 2.5 gives 3.
 */
const whole = (value: unknown) => Math.max(0, Math.round(toNumber(value)));

/** The columns of `activity_log` that come from an entry. */
export const ACTIVITY_COLUMNS = [
  'date',
  'name',
  'kcal',
  'duration_min',
  'distance',
  'source',
  'met',
  'is_template',
] as const;

/**
 * An unknown duration or `met` stays null instead of becoming 0, while a missing `kcal` goes
 * through `whole`. A `met` of 30 is stored as 25.
 */
export function activityColumns(entry: ActivityDraft) {
  const met = numberOrNull(entry.met);
  return {
    date: entry.date,
    name: String(entry.name ?? '').slice(0, 80),
    kcal: whole(entry.kcal),
    duration_min: textOrNull(entry.duration_min) === null ? null : whole(entry.duration_min),
    distance: textOrNull(entry.distance)?.slice(0, 40) ?? null,
    source: entry.source || ('manual_form' as ActivitySource),
    met: met === null ? null : Math.min(25, Math.max(0, met)),
    is_template: zeroOrOne(entry.is_template),
  } satisfies Cells<typeof ACTIVITY_COLUMNS>;
}
export type ActivityRow = RowState & ReturnType<typeof activityColumns>;

/**
 * Drops the deletion mark. A row without a creation time gets that of its last change.
 */
export const activityFromRow = ({ deleted_at: _gone, ...row }: ActivityRow): ActivityEntry => ({
  ...row,
  created_at: row.created_at ?? row.updated_at,
});

export const activityToPush = (row: ActivityRow, installId: string) => ({
  ...pushHead(row, 'activity_log', installId),
  ...activityColumns(row),
  ...pushTail(row),
});
