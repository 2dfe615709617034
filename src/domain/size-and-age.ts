const UNITS = [
  ['KB', 1],
  ['MB', 1],
  ['GB', 2],
] as const;

/** "1.5 KB", "1.25 GB". */
export function formatBytes(bytes?: number | null): string {
  if (!(bytes! > 0)) return '0 B';
  if (bytes! < 1024) return `${bytes} B`;
  const power = Math.min(Math.floor(Math.log2(bytes!) / 10), UNITS.length);
  const [unit, decimals] = UNITS[power - 1]!;
  return `${(bytes! / 1024 ** power).toFixed(decimals)} ${unit}`;
}

/** "45s ago", "3h ago". */
export function formatAgo(time: string | Date | null | undefined, now: Date): string {
  if (!time) return '';
  const seconds = Math.max(0, Math.floor((now.getTime() - new Date(time).getTime()) / 1000));
  if (seconds < 60) return `${seconds}s ago`;
  if (seconds < 3600) return `${Math.floor(seconds / 60)}m ago`;
  if (seconds < 86_400) return `${Math.floor(seconds / 3600)}h ago`;
  return `${Math.floor(seconds / 86_400)}d ago`;
}

/** How long ago the last sync was, as the key of its text and the count in it. */
export function syncAge(time: string | null | undefined, now: Date) {
  if (!time) return { key: 'sync.time.never', count: 0 } as const;
  const seconds = Math.floor((now.getTime() - new Date(time).getTime()) / 1000);
  if (seconds < 10) return { key: 'sync.time.just_now', count: 0 } as const;
  if (seconds < 60) return { key: 'sync.time.seconds_ago', count: seconds } as const;
  const minutes = Math.floor(seconds / 60);
  if (minutes < 60) return { key: 'sync.time.minutes_ago', count: minutes } as const;
  const hours = Math.floor(minutes / 60);
  if (hours < 24) return { key: 'sync.time.hours_ago', count: hours } as const;
  return { key: 'sync.time.days_ago', count: Math.floor(hours / 24) } as const;
}
