/*
 * Turns fasts into columns of `fasts`, and stored rows into records or pushes, which run through
 * `fastColumns` again and so have a goal too.
 */
import type { RowId } from '../ids';
import type { Fast } from '../records';
import type { Cells } from './json';
import { pushHead, pushTail, type RowState } from './push';

export interface WireFast extends Omit<Fast, 'id' | '_pending'> {
  id?: RowId;
  created_at?: string;
  deleted_at?: string | null;
}

/** In hours, for people who choose no goal. */
export const USUAL_GOAL = 16;

/** The columns of `fasts` that come from a fast. */
export const FAST_COLUMNS = ['start_at', 'end_at', 'goal_hours', 'notes'] as const;

/**
 * A goal of 0, null or a text that isn't a number becomes 16. An empty end becomes null.
 */
export const fastColumns = (fast: Pick<WireFast, 'start_at' | 'end_at' | 'goal_hours' | 'notes'>) =>
  ({
    start_at: fast.start_at,
    end_at: fast.end_at || null,
    goal_hours: Number(fast.goal_hours) || USUAL_GOAL,
    notes: fast.notes || null,
  }) satisfies Cells<typeof FAST_COLUMNS>;
export type FastRow = RowState & ReturnType<typeof fastColumns>;

/**
 * Leaves out the deletion mark but keeps the rest of the row, such as `server_id`.
 */
export const fastFromRow = ({ deleted_at: _gone, ...row }: FastRow): Fast => row;

export const fastToPush = (row: FastRow, installId: string) => ({
  ...pushHead(row, 'fasts', installId),
  ...fastColumns(row),
  ...pushTail(row),
});
