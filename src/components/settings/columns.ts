import type { FoldPosture } from '@/domain/fold';

const RAIL = 200;
const SECTION = 320;

/**
 * Returns the widths for a foldable that is held like a book: the list ends at the hinge, and the
 * section begins after it. Returns null if one of them would be too narrow.
 */
export function columnsAroundFold(
  fold: FoldPosture | null,
  area: { left: number; width: number },
): { rail: number; hinge: number } | null {
  if (fold?.posture !== 'book' || !area.width) return null;
  const rail = fold.start - area.left;
  if (rail < RAIL || area.width - rail < SECTION) return null;
  return { rail, hinge: Math.max(0, fold.end - fold.start) };
}
