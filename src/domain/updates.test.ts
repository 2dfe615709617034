/*
 * Checks the helpers around app updates and notices: comparing versions, choosing a release and
 * its package, rendering release notes, building push requests, and writing sizes, ages and meal
 * times. Most tests are tables of inputs and exact results, so a changed format shows up here at
 * once. Tests of ages pass in a fixed `now` and don't depend on the clock.
 */
import { expect, test } from 'vitest';
import { translate } from '@/i18n';
import { mealTimeOf, withMealTime } from './meal-times';
import { headerText, pushServiceRequest } from './push-services';
import { renderReleaseNotes } from './release-notes';
import { CHANNELS, isPackage, releaseOf, versionOfFile, type ListedRelease } from './releases';
import { formatAgo, formatBytes, syncAge } from './size-and-age';
import { compareSemver } from './versions';

// Parts of a pre-release are split at dots, and only parts made of digits compare as numbers. So
// "dev.10" is newer than "dev.9", but "dev10" is older than "dev9", because they compare as text.
// A build after "+" isn't read, and "nightly" is no version, which gives 0.
test.each([
  ['v1.5.0', '1.5.0', 0],
  ['v1.5.0', 'v1.5.0-dev.9', 1],
  ['v1.10.0', 'v1.9.9', 1],
  ['v1.5.0-dev.10', 'v1.5.0-dev.9', 1],
  ['v1.5.0-dev10', 'v1.5.0-dev9', -1],
  ['v1.5.0-dev', 'v1.5.0-dev.1', -1],
  ['v1.5.0-dev.1', 'v1.5.0-dev.alpha', -1],
  ['v1.5.0+build', 'v1.5.0', 0],
  ['nightly', 'v1.5.0', 0],
])('%s against %s is %i', (one, other, order) => {
  expect(compareSemver(one, other)).toBe(order);
  // `toBe` tells 0 from -0, so a 0 must not be negated.
  expect(compareSemver(other, one)).toBe(order && -order);
});

const digest = `sha256:${'a'.repeat(64)}`;
const asset = (name: string, more = {}) => ({
  name,
  size: 5,
  digest,
  browser_download_url: `https://example.org/${name}`,
  ...more,
});

test('a phone takes only the package for phones, from a safe address and with a checksum', () => {
  // Gives the name of the chosen package, or undefined if none of the assets will do.
  const chosen = (...assets: ListedRelease['assets'] & object) =>
    releaseOf({ tag_name: 'v1.5.0', assets }).apkAsset?.name;
  expect(chosen(asset('app-wear-v1.5.0.apk'), asset('app-v1.5.0.apk'))).toBe('app-v1.5.0.apk');
  // "watch" as a word of its own marks a package for watches, but "watchface" doesn't.
  expect(chosen(asset('app-watch.apk'), asset('watchface-1.5.0.APK'))).toBe('watchface-1.5.0.APK');
  expect(chosen(asset('app.apk', { digest: null }))).toBeUndefined();
  expect(chosen(asset('app.apk', { browser_download_url: 'http://example.org/app.apk' }))).toBe(
    undefined,
  );
  // The address, size and checksum are in order here, so it is the path in the name that must be
  // refused.
  expect(isPackage({ ...asset('../files/app.apk'), url: 'https://example.org/' })).toBe(false);
});

test('the dev channel offers the newest version, not the last published one', () => {
  const tags = ['v1.4.1-dev.9', 'v1.5.0', 'v1.4.1-dev.10', 'v2.0.0-rc.1'];
  const listed = tags.map((tag_name) => ({ tag_name, prerelease: tag_name.includes('-') }));
  // "v1.5.0" and "v2.0.0-rc.1" are higher, but aren't dev versions. Of the two that are, 10 beats
  // 9 as a number.
  expect(CHANNELS.dev.newest(listed)?.tag_name).toBe('v1.4.1-dev.10');
});

test.each([
  ['app-1.5.0-dev.2.apk', 'v1.5.0-dev.2'],
  ['app-v1.5.0.APK', 'v1.5.0'],
  ['app.apk', ''],
])('%s holds "%s"', (name, version) => expect(versionOfFile(name)).toBe(version));

// Markup in the notes is escaped, and a link that isn't a web address stays text. Inside an
// address, asterisks and backticks must stay as they are, or the link would break.
test.each([
  ['[x](javascript:alert(1)) <b>', '<p>[x](javascript:alert(1)) &lt;b&gt;</p>'],
  ['- one\r\n* two\nthree\n', '<ul><li>one</li><li>two</li></ul><p>three</p><br />'],
  ['# A\n## B\n### C\n#### D\n - e', '<h3>A</h3><h3>B</h3><h4>C</h4><p>#### D</p><p> - e</p>'],
  [
    '**new** `a` [more](https://example.org/**a**"`b`)',
    '<p><strong>new</strong> <code>a</code> <a href="https://example.org/**a**&quot;`b`" target="_blank" rel="noopener">more</a></p>',
  ],
  ['', ''],
])('notes: %j', (text, markup) => expect(renderReleaseNotes(text)).toBe(markup));

const message = { title: '🎯 Goal Reached!', message: 'Protein', priority: 6 };

// The emoji can't stand in a header as it is, so the title is sent as Base64 in the form for
// encoded header words. The priority of 6 becomes 5 for ntfy.
test('each push service gets messages in its own form', () => {
  expect(
    pushServiceRequest('ntfy', { ntfyUrl: '', ntfyTopic: 'my food', ntfyToken: 'tk' }, message),
  ).toEqual({
    url: 'https://ntfy.sh/my%20food',
    headers: {
      'Content-Type': 'text/plain; charset=utf-8',
      Title: '=?UTF-8?B?8J+OryBHb2FsIFJlYWNoZWQh?=',
      Priority: '5',
      Authorization: 'Bearer tk',
    },
    body: 'Protein',
  });
  const gotify = { gotifyUrl: 'https://push.home/', gotifyToken: 'a&b' };
  // The slash at the end of the address isn't doubled, and "&" is encoded so that it can't end the
  // token.
  expect(pushServiceRequest('gotify', gotify, message).url).toBe(
    'https://push.home/message?token=a%26b',
  );
  const apprise = pushServiceRequest('apprise', { appriseUrl: 'https://a.home' }, message);
  expect(JSON.parse(apprise.body)).toEqual({
    title: message.title,
    body: 'Protein',
    type: 'info',
  });
  expect(headerText('Sync Failed')).toBe('Sync Failed');
});

test('a push service without a valid address is refused', () => {
  expect(() => pushServiceRequest('ntfy', {}, message)).toThrow('ntfy topic required');
  expect(() => pushServiceRequest('apprise', { appriseUrl: 'file:///etc' }, message)).toThrow(
    'https://',
  );
});

test('sizes and ages are short', () => {
  expect(
    [0, 1023, 1024, 12 * 1024 ** 2, 1.25 * 1024 ** 3].map((size) => formatBytes(size)),
  ).toEqual(['0 B', '1023 B', '1.0 KB', '12.0 MB', '1.25 GB']);
  const now = new Date('2026-03-05T12:00:00Z');
  const ago = ['2026-03-06', '2026-03-05T11:59:15Z', '2026-03-05T09:00:00Z', '2026-03-01', null];
  // A time in the future counts as 0 seconds, and four and a half days are rounded down to 4.
  expect(ago.map((time) => formatAgo(time, now, translate))).toEqual([
    '0s ago',
    '45s ago',
    '3h ago',
    '4d ago',
    '',
  ]);
});

test('each meal has a usual time for its reminder, and keeps it if only others are set', () => {
  expect(mealTimeOf(['07:00'], 3)).toBe('15:00');
  // The gap at the second meal is filled with its usual time, so that the third keeps its place.
  expect(withMealTime(['07:00'], 2, '19:00')).toEqual(['07:00', '12:00', '19:00']);
});

test.each([
  [null, 'never', 0],
  [-5, 'just_now', 0],
  [9, 'just_now', 0],
  [59, 'seconds_ago', 59],
  [60, 'minutes_ago', 1],
  [24 * 3600, 'days_ago', 1],
])('synced %j seconds ago: %s', (seconds, text, count) => {
  const now = new Date('2026-03-05T12:00:00Z');
  // A negative number of seconds gives a time after `now`, as when two clocks differ.
  const time = seconds === null ? null : new Date(now.getTime() - seconds * 1000).toISOString();
  expect(syncAge(time, now)).toEqual({ key: `sync.time.${text}`, count });
});
