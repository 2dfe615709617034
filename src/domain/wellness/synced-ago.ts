const STEPS: [below: number, seconds: number, unit: string][] = [
  [60, 1, 's'],
  [3600, 60, 'm'],
  [86_400, 3600, 'h'],
  [7 * 86_400, 86_400, 'd'],
];

/** How long ago a moment was; the empty text for none. */
export function formatLastSyncedAgo(time: number | null | undefined, now: number): string {
  if (!time) return '';
  const seconds = Math.floor((now - time) / 1000);
  if (seconds < 30) return 'just now';
  const step = STEPS.find(([below]) => seconds < below);
  if (!step) return new Date(time).toLocaleDateString();
  const count = Math.floor(seconds / step[1]);
  return step[2] === 'd' && count === 1 ? 'yesterday' : `${count}${step[2]} ago`;
}
