/*
 * Checks the wording for the age of a link, which counts only completed units: 47 hours are still
 * one day.
 */
import { expect, test } from 'vitest';
import { translate } from '@/i18n';
import { MINUTE } from '../lengths-of-time';
import { formatLinkedAgo } from './synced-ago';

test.each([
  [1.5, 'just now'],
  [59, '59 minutes ago'],
  [61, '1 hour ago'],
  [47 * 60, '1 day ago'],
  [72 * 60, '3 days ago'],
])('%d minutes ago: %s', (minutes, text) => {
  expect(formatLinkedAgo(new Date(1e12).toISOString(), 1e12 + minutes * MINUTE, translate)).toBe(
    text,
  );
});
