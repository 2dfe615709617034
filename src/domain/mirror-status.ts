/** What a server says of its own copy of Open Food Facts. */
export interface OffMirrorStatus {
  /** Missing while there is no copy. */
  size_bytes?: number | null;
  mtime_ms?: number | null;
  refresh_interval?: 'off' | 'daily' | 'weekly' | 'monthly';
  refresh?: {
    state?: string;
    progress?: number;
    bytes_done?: number;
    bytes_total?: number;
    last_error?: string | null;
  } | null;
}

/**
 * In milliseconds, like `mtime_ms` and `now`.
 */
const DAY = 86_400_000;
/**
 * No age exceeds `Infinity`, so a copy whose refresh is off never gets stale. A month counts as 30
 * days.
 */
const INTERVALS = { off: Infinity, daily: DAY, weekly: 7 * DAY, monthly: 30 * DAY };

export function formatMirrorSize(bytes: number | null | undefined): string {
  if (bytes == null) return '';
  // Steps of 1024: 1,572,864,000 bytes are 1500 MB, which is shown as "1.5 GB".
  const megabytes = bytes / 1024 / 1024;
  if (megabytes < 1) return `${Math.round(bytes / 1024)} KB`;
  return megabytes < 1024 ? `${Math.round(megabytes)} MB` : `${(megabytes / 1024).toFixed(1)} GB`;
}

export function formatMirrorAge(since: number | null | undefined, now: number): string {
  if (since == null) return '';
  const days = (now - since) / DAY;
  // Ages under a day are given in hours, at least one, so 10 minutes become "1 hour". 36 hours are
  // 1.5 days and round to "2 days".
  const [count, unit] =
    days < 1 ? [Math.max(1, Math.round(days * 24)), 'hour'] : [Math.round(days), 'day'];
  return `Updated ${count} ${unit}${count === 1 ? '' : 's'} ago`;
}

export interface MirrorCard {
  status: 'ok' | 'warn' | 'fail' | 'testing';
  connectedAs: string;
  subtext: string;
  retestLabel: string;
  testingLabel: string;
  isDownloading: boolean;
}

/** What the card of the copy says; null before any answer. */
export function mirrorCard(
  mirror: OffMirrorStatus | null,
  { isOnly, now }: { isOnly: boolean; now: number },
): MirrorCard {
  // Without an answer everything stays undefined, which leads to the status 'testing' and the text
  // about the public API.
  const { size_bytes, mtime_ms, refresh_interval = 'weekly', refresh } = mirror ?? {};
  const isDownloading = refresh?.state === 'downloading';
  const hasFailed = refresh?.state === 'failed';
  const hasData = size_bytes != null;
  // A running or failed refresh has its own text, so age counts only without them. A weekly copy
  // is stale after more than 7 days, not at exactly 7.
  const isStale =
    !isDownloading &&
    !hasFailed &&
    mtime_ms != null &&
    now - mtime_ms > INTERVALS[refresh_interval];
  const size = formatMirrorSize(size_bytes);
  const age = `${size} · ${formatMirrorAge(mtime_ms, now)}`;

  function subtext(): string {
    if (isDownloading) {
      // `refresh` can't be null here, because `isDownloading` was read from it. `progress` is a
      // fraction: 0.42 is shown as 42%.
      const { progress = 0, bytes_done = 0, bytes_total } = refresh!;
      const total = bytes_total ? formatMirrorSize(bytes_total) : '?';
      const amount = `${Math.round(progress * 100)}% (${formatMirrorSize(bytes_done)} / ${total})`;
      return `${size_bytes ? 'Downloading update…' : 'First download…'} ${amount}`;
    }
    if (hasFailed)
      return `Last refresh failed: ${refresh!.last_error || 'unknown error'}${size_bytes ? `; currently serving ${size} from before` : ''}`;
    if (isStale || !hasData)
      return isStale ? age : 'Lookups fall back to public OFF API until ready';
    return age + (isOnly ? ' · remote OFF API disabled' : '');
  }
  // After a failure any copy that is still there counts as old, whatever its age. A failure
  // without a copy is 'fail', not 'warn'.
  const isOld = hasFailed ? hasData : isStale;
  const status = isDownloading
    ? 'testing'
    : hasFailed && !hasData
      ? 'fail'
      : isOld
        ? 'warn'
        : hasData
          ? 'ok'
          : 'testing';
  // `filter(Boolean)` drops the parts that don't apply, so `connectedAs` is empty for a fresh copy
  // beside the public API.
  return {
    status,
    isDownloading,
    connectedAs: [isOnly && 'Air-Gap', isOld && (hasFailed ? 'Refresh Failed' : 'Stale')]
      .filter(Boolean)
      .join(' · '),
    subtext: subtext(),
    retestLabel: hasFailed ? 'Retry' : 'Refresh Now',
    testingLabel: isDownloading && !hasData ? 'Downloading' : 'Syncing',
  };
}
