/*
 * Checks the decisions behind the app's frame as plain functions: what fills the window, which
 * bars it has, how far a pull moves the list, which destination a path belongs to and how a
 * connection problem reads. Nothing is rendered. Tables feed facts in and compare the result,
 * mostly as small changes to a shared base.
 */
import { expect, test } from 'vitest';
import { translate } from '@/i18n';
import { describeConnectionIssue } from './connection-issue';
import { windowContent } from './content';
import { leadsTo } from './destinations';
import { layoutFor } from './layout';
import { distancePulled } from './pull';

const signedIn = {
  nativeSetupPending: false,
  authLoaded: true,
  loginRequired: false,
  accountReady: true,
};

// The rows with several facts fix the order: setup wins over everything, unloaded auth shows
// nothing even if a login is required, and sign-in comes before the account check.
test.each([
  [{}, 'shell'],
  [{ accountReady: false }, 'account check'],
  [{ accountReady: false, loginRequired: true }, 'sign-in'],
  [{ loginRequired: true, authLoaded: false }, 'nothing'],
  [{ nativeSetupPending: true, authLoaded: false, loginRequired: true }, 'setup'],
])('the window with %o shows: %s', (facts, content) => {
  expect(windowContent({ ...signedIn, ...facts })).toBe(content);
});

const phone = {
  full: false,
  width: 390,
  navStyle: 'both' as const,
  sidebarPersistent: false,
  forceMobileLayout: false,
};
const pinned = { ...phone, width: 1000, sidebarPersistent: true };

// A pinned sidebar needs 768 px, and one less makes it a drawer. It also uses up width: 767 px
// with a drawer is wide, but 999 px beside a pinned sidebar isn't.
test.each([
  [phone, { bottomNav: true, sidebar: 'drawer', wide: false }],
  [
    { ...phone, full: true },
    { bottomNav: false, sidebar: 'none', wide: false },
  ],
  [
    { ...phone, navStyle: 'bottom' as const },
    { bottomNav: true, sidebar: 'none' },
  ],
  [
    { ...phone, navStyle: 'sidebar' as const },
    { bottomNav: false, sidebar: 'drawer' },
  ],
  [
    { ...pinned, width: 768 },
    { sidebar: 'pinned', wide: false },
  ],
  [
    { ...pinned, width: 767 },
    { sidebar: 'drawer', wide: true },
  ],
  [pinned, { sidebar: 'pinned', wide: true }],
  [
    { ...pinned, width: 999 },
    { sidebar: 'pinned', wide: false },
  ],
  [
    { ...pinned, forceMobileLayout: true },
    { sidebar: 'pinned', wide: false },
  ],
])('the bars with %o', (facts, layout) => {
  // Rows may leave out a bar, since only the listed properties are compared.
  expect(layoutFor(facts)).toMatchObject(layout);
});

// The offsets fit half the way beyond the first 10 px: 70 gives 30 and 140 gives 65. By that 300
// would give 145, but it stops at 88. Null means no pull, unlike 0.
test.each([
  [0, 5, 0],
  [0, 70, 30],
  [0, 140, 65],
  [0, 300, 88],
  [15, 5, null],
  [15, 40, 15],
  [0, -11, null],
])(
  'a finger that moves %i px right and %i px down pulls the list by %s px',
  (right, down, offset) => {
    expect(distancePulled(right, down)).toBe(offset);
  },
);

// Case is ignored and deeper paths count, but only at a slash. The root leads to itself alone.
test.each([
  ['/', '/', true],
  ['/', '/foods', false],
  ['/foods', '/Foods/edit/5', true],
  ['/foods', '/foods-other', false],
])('%s leads to %s: %s', (destination, path, leads) => {
  expect(leadsTo(destination, path)).toBe(leads);
});

test('a connection problem says what to do, and that nothing is lost', () => {
  const issue = {
    kind: 'server_unreachable' as const,
    host: '',
    connectionType: 'cellular',
    status: null,
    detail: null,
    at: '',
  };
  expect(describeConnectionIssue(null, translate, true)).toBeNull();
  expect(describeConnectionIssue(issue, translate, true)).toEqual({
    title: 'Can’t reach server',
    detail:
      'You’re connected through mobile data. This server may require your home Wi-Fi or VPN. Your changes are saved locally and will sync automatically.',
    tone: 'bad',
  });
  // With a host the title names it. Without the third argument, the detail says nothing about
  // saved changes.
  const refused = { ...issue, kind: 'server_error' as const, host: 'home.example', status: 503 };
  expect(describeConnectionIssue(refused, translate)).toMatchObject({
    title: 'Can’t reach home.example',
    detail: 'The server returned HTTP 503. Try again shortly.',
  });
  expect(describeConnectionIssue({ ...issue, kind: 'no_network' }, translate)?.tone).toBe('wait');
});
