import type { FoldPosture } from '@/domain/fold';

const MARGIN = 8;

interface Size {
  width: number;
  height: number;
}
export interface Panel extends Size {
  button: Pick<DOMRectReadOnly, 'top' | 'bottom' | 'left' | 'right'>;
  window: Size;
  /** The space between the panel and its button. */
  gap: number;
  /** The edge that the panel shares with its button. */
  edge: 'left' | 'right';
  fold: FoldPosture | null;
}

/** Returns from where to where a panel may reach. It stays on its button's side of a hinge. */
function reach(position: number, length: number, hinge: FoldPosture | null): [number, number] {
  if (!hinge) return [MARGIN, length - MARGIN];
  return position < hinge.start ? [MARGIN, hinge.start] : [hinge.end, length - MARGIN];
}

/**
 * Places a panel below its button, or above it if there is no room below. Where neither has room,
 * it covers the button rather than become smaller.
 */
export function placePanel({ button, window, width, height: wanted, gap, edge, fold }: Panel) {
  const { posture } = fold ?? {};
  const [top, bottom] = reach(button.top, window.height, posture === 'tabletop' ? fold : null);
  const [left, right] = reach(button[edge], window.width, posture === 'book' ? fold : null);
  const height = Math.min(wanted, bottom - top);
  const below = button.bottom + gap;
  const above = Math.min(button.top - gap, bottom) - height;
  const start = edge === 'left' ? button.left : button.right - width;
  return {
    top: Math.max(top, below + height <= bottom ? below : above),
    left: Math.max(left, Math.min(start, right - width)),
    height,
  };
}
