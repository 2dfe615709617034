/** How a foldable device is held. The edges of the hinge are in pixels of the page, along its axis. */
export interface FoldPosture {
  posture: 'book' | 'tabletop' | 'flat';
  start: number;
  end: number;
  separating: boolean;
  /** Whether the hinge runs from top to bottom. */
  vertical: boolean;
}

/** A fold as the phone describes it. */
export interface FoldFeature {
  state: string;
  separating: boolean;
  orientation: string;
  left: number;
  right: number;
  top: number;
  bottom: number;
}
/** A part of the window as the browser describes it. */
export type Segment = Pick<DOMRectReadOnly, 'x' | 'y' | 'width' | 'height'>;

const posture = (
  vertical: boolean,
  separating: boolean,
  start: number,
  end: number,
): FoldPosture => ({
  posture: !separating ? 'flat' : vertical ? 'book' : 'tabletop',
  start: Math.round(start),
  end: Math.round(end),
  separating,
  vertical,
});

const separates = ({ state, separating }: FoldFeature) => state === 'half_opened' || separating;

export function foldFromNativeState(state: { features?: FoldFeature[] }): FoldPosture | null {
  const feature = state.features?.find(separates) ?? state.features?.[0];
  if (!feature) return null;
  const vertical = feature.orientation === 'vertical';
  const [start, end] = vertical ? [feature.left, feature.right] : [feature.top, feature.bottom];
  if (!Number.isFinite(start) || !Number.isFinite(end) || end < start) return null;
  return posture(vertical, separates(feature), start, end);
}

export function foldFromSegments(segments: readonly Segment[]): FoldPosture | null {
  const [a, b] = segments;
  if (!a || !b || segments.length !== 2) return null;
  const right = a.x + a.width;
  const bottom = a.y + a.height;
  if (b.x >= right - 1 && Math.abs(a.y - b.y) < 2) return posture(true, true, right, b.x);
  if (b.y >= bottom - 1 && Math.abs(a.x - b.x) < 2) return posture(false, true, bottom, b.y);
  return null;
}

interface Popover {
  anchorTop: number;
  anchorBottom: number;
  viewportHeight: number;
  maxHeight?: number;
  gap?: number;
  margin?: number;
  fold: FoldPosture | null;
}

/** Places a list above or below its field, so that it doesn't lie across the hinge. */
export function placeAroundFold({
  anchorTop,
  anchorBottom,
  viewportHeight,
  maxHeight = 320,
  gap = 4,
  margin = 8,
  fold,
}: Popover): { top: number; maxHeight: number; above: boolean } {
  let start = anchorBottom + gap;
  let bottom = viewportHeight - margin;
  let end = anchorTop - gap;
  let top = margin;
  if (fold?.posture === 'tabletop') {
    if (start < fold.start) bottom = Math.min(bottom, fold.start);
    else start = Math.max(start, fold.end);
    if (end > fold.end) top = Math.max(top, fold.end);
    else end = Math.min(end, fold.start);
  }
  const below = Math.max(0, bottom - start);
  const over = Math.max(0, end - top);
  const above = below < Math.min(maxHeight, 200) && over > below;
  const height = Math.min(maxHeight, above ? over : below);
  return {
    top: Math.round(above ? end - height : start),
    maxHeight: Math.round(height),
    above,
  };
}

const NARROWEST_PAGE = 280;
const BETWEEN_PAGES = 12;

/**
 * Returns the two columns beside the hinge of a phone that is held like a book, or null if one of
 * them is too narrow.
 */
export function pagesBesideFold(
  fold: FoldPosture | null,
  area: Pick<DOMRectReadOnly, 'left' | 'right'>,
): { left: number; gap: number } | null {
  if (fold?.posture !== 'book') return null;
  const left = fold.start - area.left;
  const right = area.right - fold.end;
  if (Math.min(left, right) < NARROWEST_PAGE) return null;
  const hinge = fold.end - fold.start;
  const gap = Math.max(BETWEEN_PAGES, hinge);
  return { left: left - (gap - hinge) / 2, gap };
}
