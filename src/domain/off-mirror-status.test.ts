/*
 * Checks the status, badge and text that offMirrorCard derives from a server's report, with the
 * real translations and a fixed present so that ages don't depend on the clock. Rows go from no
 * answer at all through download, stale copy and failure.
 */
import { expect, test } from 'vitest';
import { translate } from '@/i18n';
import { HOUR } from './lengths-of-time';
import { offMirrorCard, type OffMirrorStatus } from './off-mirror-status';

const now = Date.parse('2027-01-03T12:00:00Z');
const hours = (count: number) => now - count * HOUR;
const GB = 1024 ** 3;

// Ages are rounded: 36 hours are 1.5 days, shown as 2 and past the daily limit. 2000 hours are
// 83.3 days, yet 'off' keeps that copy 'ok'.
test.each<[OffMirrorStatus | null, status: string, badge: string, text: string]>([
  [null, 'testing', '', 'Lookups fall back to public OFF API until ready'],
  [
    { refresh: { state: 'downloading', progress: 0.42, bytes_done: GB, bytes_total: 2 * GB } },
    'testing',
    '',
    'First download… 42% (1.0 GB / 2.0 GB)',
  ],
  [
    { size_bytes: 1_610_612_736, mtime_ms: hours(36), refresh_interval: 'daily' },
    'warn',
    'Stale',
    '1.5 GB · Updated 2 days ago',
  ],
  [
    { size_bytes: GB, mtime_ms: hours(2000), refresh_interval: 'off' },
    'ok',
    '',
    '1.0 GB · Updated 83 days ago',
  ],
  [
    { size_bytes: GB, mtime_ms: hours(1), refresh: { state: 'failed', last_error: 'Disk full' } },
    'warn',
    'Refresh Failed',
    'Last refresh failed: Disk full; currently serving 1.0 GB from before',
  ],
  [{ refresh: { state: 'failed' } }, 'fail', '', 'Last refresh failed: unknown error'],
])('%j: %s', (mirror, status, connectedAs, subtext) => {
  expect(offMirrorCard(mirror, { isOnly: false, now, say: translate })).toMatchObject({
    status,
    connectedAs,
    subtext,
  });
});
