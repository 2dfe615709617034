/*
 * Checks the wording for the age of a background sync: units are rounded, so 36 hours give 2 days,
 * and an unreadable time gives "Never".
 */
import { expect, test } from 'vitest';
import { translate } from '@/i18n';
import { formatBackgroundSyncAgo } from './synced-ago';

test.each([
  [20, 'Just now'],
  [45 * 60, '45 min ago'],
  [90 * 60, '2 hr ago'],
  [23.8 * 3600, '1 day ago'],
  [36 * 3600, '2 days ago'],
])('%d seconds ago: %s', (seconds, text) => {
  const time = new Date(1e12).toISOString();
  expect(formatBackgroundSyncAgo(time, 1e12 + seconds * 1000, translate)).toBe(text);
  expect(formatBackgroundSyncAgo('soon', 1e12, translate)).toBe('Never');
});
