/*
 * Turns a server's report about its food database copy into the status, badge, texts and button
 * labels of a card. offMirrorCard first derives a few flags, and the status and the text both
 * follow from them: a running download comes first, then a failed one, then age. The present and
 * the translator are passed in, so nothing here reads a clock or keeps state.
 */
import type english from '@/i18n/en.json';
import { withDecimals } from './arithmetic';
import { DAY } from './lengths-of-time';
import type { Say } from './text-key';

/** What a server says about its own copy of Open Food Facts. */
export interface OffMirrorStatus {
  /** Missing if there is no copy. */
  size_bytes?: number | null;
  mtime_ms?: number | null;
  refresh_interval?: 'off' | 'daily' | 'weekly' | 'monthly';
  refresh?: {
    state?: string;
    /**
     * A share from 0 to 1: 0.42 is shown as 42%.
     */
    progress?: number;
    bytes_done?: number;
    bytes_total?: number;
    last_error?: string | null;
  } | null;
}

/**
 * The name stays a literal type, so a key that is missing from the English texts fails to compile.
 */
const KEY = <
  Name extends keyof (typeof english)['settings']['connected_services']['off']['mirror_state'],
>(
  name: Name,
) => `settings.connected_services.off.mirror_state.${name}` as const;

/**
 * The age in milliseconds beyond which a copy is stale. No age exceeds Infinity, so 'off' never
 * makes one stale.
 */
const INTERVALS = { off: Infinity, daily: DAY, weekly: 7 * DAY, monthly: 30 * DAY };

function formatMirrorSize(bytes: number | null | undefined, say: Say): string {
  if (bytes == null) return '';
  const megabytes = bytes / 1024 / 1024;
  if (megabytes < 1) return `${Math.round(bytes / 1024)} ${say('names.units.kb')}`;
  return megabytes < 1024
    ? `${Math.round(megabytes)} ${say('names.units.mb')}`
    : `${withDecimals(megabytes / 1024, 1)} ${say('names.units.gb')}`;
}

/** Returns a text such as "1.5 GB · Updated 2 days ago". */
function ageText(size: string, since: number | null | undefined, now: number, say: Say): string {
  if (since == null) return `${size} · `;
  const days = (now - since) / DAY;
  // At least one hour is shown, so a copy that is ten minutes old doesn't read as 0 hours.
  return days < 1
    ? say(KEY('age_hours'), { size, count: Math.max(1, Math.round(days * 24)) })
    : say(KEY('age_days'), { size, count: Math.round(days) });
}

export interface OffMirrorCard {
  status: 'ok' | 'warn' | 'fail' | 'testing';
  connectedAs: string;
  subtext: string;
  retestLabel: string;
  testingLabel: string;
  isDownloading: boolean;
}

/** Returns the texts of the card for this copy. `mirror` is null before the first answer. */
export function offMirrorCard(
  mirror: OffMirrorStatus | null,
  { isOnly, now, say }: { isOnly: boolean; now: number; say: Say },
): OffMirrorCard {
  // Before the first answer everything is missing, which leads to 'testing' and the text that the
  // copy isn't ready.
  const { size_bytes, mtime_ms, refresh_interval = 'weekly', refresh } = mirror ?? {};
  const isDownloading = refresh?.state === 'downloading';
  const hasFailed = refresh?.state === 'failed';
  const hasData = size_bytes != null;
  // A download or a failure hides staleness, so the card tells of one condition at a time.
  const isStale =
    !isDownloading &&
    !hasFailed &&
    mtime_ms != null &&
    now - mtime_ms > INTERVALS[refresh_interval];
  const size = formatMirrorSize(size_bytes, say);
  const age = ageText(size, mtime_ms, now, say);

  function subtext(): string {
    if (isDownloading) {
      const { progress = 0, bytes_done = 0, bytes_total } = refresh!;
      return say(KEY(size_bytes ? 'downloading_update' : 'first_download'), {
        percent: Math.round(progress * 100),
        done: formatMirrorSize(bytes_done, say),
        total: bytes_total ? formatMirrorSize(bytes_total, say) : '?',
      });
    }
    if (hasFailed) {
      // An empty error text counts as missing too, hence `||`.
      const error = refresh!.last_error || say('food_editor.toast.unknown_error');
      return say(KEY(size_bytes ? 'failed_but_serving' : 'failed'), { error, size });
    }
    if (isStale) return age;
    if (!hasData) return say(KEY('not_ready'));
    return isOnly ? `${age} · ${say(KEY('only'))}` : age;
  }
  // After a failure an existing copy still serves, so it gets a warning; without one the status is
  // 'fail'.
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
  return {
    status,
    isDownloading,
    connectedAs: [
      isOnly && say(KEY('air_gap')),
      isOld && say(KEY(hasFailed ? 'refresh_failed' : 'stale')),
    ]
      .filter(Boolean)
      .join(' · '),
    subtext: subtext(),
    retestLabel: say(hasFailed ? 'sync.retry' : KEY('refresh_now')),
    testingLabel: say(KEY(isDownloading && !hasData ? 'downloading' : 'syncing')),
  };
}
