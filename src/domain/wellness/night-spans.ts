/** A span of time, in milliseconds. */
export interface Span {
  start: number;
  end: number;
  id?: string;
}

const compare = (a: string, b: string) => (a < b ? -1 : a > b ? 1 : 0);

export const byStart = (a: Span, b: Span) =>
  a.start - b.start || a.end - b.end || compare(a.id ?? '', b.id ?? '');

/**
 * Groups spans that overlap, or that are closer to each other than `gap`. Spans that only touch
 * don't overlap.
 */
export function groupSpans<Kind extends Span>(spans: readonly Kind[], gap = 0): Kind[][] {
  const groups: Kind[][] = [];
  let latest = -Infinity;
  for (const span of [...spans].sort(byStart)) {
    if (span.start < latest + gap) groups.at(-1)!.push(span);
    else groups.push([span]);
    latest = Math.max(latest, span.end);
  }
  return groups;
}

export const endOf = (spans: readonly Span[]) => Math.max(...spans.map(({ end }) => end));

/** Returns the time that the spans cover, in milliseconds. Time in several spans counts once. */
export const coveredTime = (spans: readonly Span[]) =>
  groupSpans(spans).reduce((sum, group) => sum + endOf(group) - group[0]!.start, 0);
