/** How long ago a phone did something by itself, by the time that it wrote down. */
export function formatBackgroundSyncAgo(time: string | null | undefined, now: number): string {
  const passed = (now - Date.parse(time ?? '')) / 60_000;
  if (Number.isNaN(passed)) return 'Never';
  const minutes = Math.max(0, Math.round(passed));
  const hours = Math.round(minutes / 60);
  const days = Math.round(hours / 24);
  if (!minutes) return 'Just now';
  if (minutes < 60) return `${minutes} min ago`;
  if (hours < 24) return `${hours} hr ago`;
  return `${days} ${days === 1 ? 'day' : 'days'} ago`;
}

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

const LONG_STEPS: [below: number, minutes: number, unit: string][] = [
  [60, 1, 'minute'],
  [24 * 60, 60, 'hour'],
  [Infinity, 24 * 60, 'day'],
];

/** The same in words, for a time that a server has kept. */
export function formatLinkedAgo(time: string | null | undefined, now: number): string {
  if (!time) return '';
  const minutes = Math.floor((now - Date.parse(time)) / 60_000);
  if (minutes < 2) return 'just now';
  const [, size, unit] = LONG_STEPS.find(([below]) => minutes < below)!;
  const count = Math.floor(minutes / size);
  return `${count} ${unit}${count === 1 ? '' : 's'} ago`;
}
