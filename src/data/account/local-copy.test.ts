/*
 * Checks what becomes of a phone's data when Ada signs in and the copy carries another owner tag,
 * or none. `start` brings up a server and a phone, signs Ada in, stores two foods and writes the
 * tag that a case wants. `ensureLocalAccount` then settles whose copy it is, and the server ids of
 * the foods show whether they were kept, marked to be sent anew or deleted. The last two tests
 * cover a loss noted beforehand and two checks that overlap.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import type { AccountOwnerTag } from '@/app/session';
import { startPhone } from '../../../dev/phone/in-process';
import { openWindowOn } from '../../../dev/phone/window';
import { serve } from '../../../tests/support/serve';

/**
 * Starts a phone with a food that its server knows and one that it doesn't, and somebody who signs
 * in.
 */
async function start(ownerOf: (now: Required<Omit<AccountOwnerTag, 'local'>>) => object | null) {
  const server = await serve();
  // Registered at once, so that the server stops even if a later step of the setup throws.
  onTestFinished(server.stop);
  const ada = await server.signUp('Ada');
  const { user } = await ada.get('/auth/me');
  const { instance_id: i } = await server.anybody.get('/auth/status');
  const { phone } = startPhone();
  openWindowOn(phone);
  localStorage.setItem('zv:nativeMode', 'server');
  localStorage.setItem('zv:serverUrl', server.anybody.url);

  // The app's modules are imported only now, so that whatever they read while loading finds the
  // window and the server's address.
  const { setAuthToken } = await import('@/app/runtime');
  await setAuthToken(ada.headers.Authorization!.replace('Bearer ', ''));
  const session = await import('@/app/session');
  const db = await import('@/db');
  const account = await import('.');
  // Oats comes in as a server row with id 5. Soup is made on the phone, so it has no server id and
  // is the one unsent change.
  await db.dbUpsertFromServer('foods', [{ id: 5, name: 'Oats', nutrition: {} }] as never);
  await db.dbCreateFood({ name: 'Soup', nutrition: {} });
  const owner = ownerOf({
    i,
    s: session.serverKey(),
    u: user.id,
    c: user.created_at,
    n: user.username,
  });
  // Without a tag, `matchOwner` lets whoever signs in have the copy.
  if (owner) await db.setMeta('account', JSON.stringify(owner));

  const foods = async () =>
    Object.fromEntries((await db.dbGetFoods()).map(({ name, server_id }) => [name, server_id]));
  account.showAccount(user);
  return { ...session, ...account, db, foods, user, server };
}

/**
 * The creation time decides here: `matchOwner` compares ids only if one of the two times is
 * missing.
 */
const STRANGER = { u: 99, c: '2020-01-01', n: 'Ben' };
/** The phone has a name and time that this server never gave, as if the server had lost its data. */
const LOST = { isLost: true };
/**
 * Another address makes `matchOwner` compare the servers' names, and if one is unknown, the person
 * is asked.
 */
const MOVED = { s: 'https://old.example' };
const ours = { Oats: 5, Soup: null };
/**
 * The foods are still there, but Oats has lost its id 5, so the next sync sends both.
 */
const anew = { Oats: null, Soup: null };

// `left` is empty where the copy was deleted. A phone alone is never asked about discarding: its
// data is kept with its ids if the tag still matches the account, and otherwise goes up as new.
test.each<
  [
    who: string,
    owner: Parameters<typeof start>[0],
    answers: { sameServer?: boolean; discard?: boolean; isLost?: boolean },
    left: object,
  ]
>([
  ['nobody yet', () => null, {}, ours],
  ['the same person', (now) => now, {}, ours],
  ['them, before accounts said when they were made', ({ c: _, ...now }) => now, {}, ours],
  ['them, and the server has moved', (now) => ({ ...now, ...MOVED }), {}, ours],
  [
    'them on a server without a name',
    (n) => ({ ...n, ...MOVED, i: null }),
    { sameServer: true },
    ours,
  ],
  [
    'a stranger on a server without a name',
    (now) => ({ ...now, ...MOVED, i: null }),
    { sameServer: false, discard: true },
    {},
  ],
  ['them, under another id', (now) => ({ ...now, u: 99 }), {}, ours],
  ['somebody with their old id', (now) => ({ ...now, c: '2020-01-01' }), { discard: true }, {}],
  ['somebody who is missed', (now) => ({ ...now, ...STRANGER }), { discard: false }, ours],
  ['somebody who has moved out', (now) => ({ ...now, ...STRANGER }), { discard: true }, {}],
  ['them, before the server lost everything', (n) => ({ ...n, ...STRANGER, n: 'ada' }), LOST, ours],
  [
    'them, before they lost their server and made a new one elsewhere',
    (now) => ({ ...now, ...STRANGER, ...MOVED, n: 'Ada' }),
    { ...LOST, sameServer: true },
    ours,
  ],
  [
    'somebody whose server is not this one',
    (now) => ({ ...now, ...STRANGER, ...MOVED }),
    { ...LOST, discard: false },
    ours,
  ],
  [
    'somebody else, before the server lost everything',
    (now) => ({ ...now, ...STRANGER }),
    { ...LOST, discard: true },
    {},
  ],
  ['a phone alone', () => ({ local: true }), {}, anew],
  ['a phone that was theirs', (now) => ({ ...now, local: true }), {}, ours],
  ['a phone that was somebody else’s', (n) => ({ ...n, ...STRANGER, local: true }), {}, anew],
])('the copy of %s', async (_, ownerOf, { isLost = false, ...answers }, left) => {
  const { ensureLocalAccount, localCopyIsCurrent, foods, readOwner, user, serverKey, db } =
    await start(ownerOf);
  const heard = { start: 'of the old server', heard: '2026-03-05T12:00:00.000+00:00' };
  if (isLost) await db.setMeta('server_heard', JSON.stringify(heard));
  const asked: typeof answers = {};
  const signOut = vi.fn(async () => {});
  const opened = await ensureLocalAccount(user, {
    sameServer: async () => (asked.sameServer = answers.sameServer!),
    confirm: async (count) => {
      // After a loss all rows count as unsent, so Oats and Soup make 2. Otherwise only Soup
      // counts.
      expect(count).toBe(isLost ? 2 : 1);
      return (asked.discard = answers.discard!);
    },
    signOut,
  });
  // A question that should have been asked but wasn't leaves its key out of `asked`, and fails
  // here.
  expect(asked).toEqual(answers);
  expect(await foods()).toEqual(left);
  // Only a refusal to discard keeps the copy closed, and it must sign the person out exactly once.
  expect([opened, localCopyIsCurrent(), signOut.mock.calls.length]).toEqual(
    answers.discard === false ? [false, false, 1] : [true, true, 0],
  );
  if (opened)
    expect(await readOwner()).toMatchObject({ s: serverKey(), u: user.id, c: user.created_at });
});

test('a loss that the phone has noticed still counts if the server is replaced once more', async () => {
  const { ensureLocalAccount, foods, user, db } = await start((now) => {
    return { ...now, ...STRANGER, n: 'Ada' };
  });
  await db.dbWaitAnew(() => true);
  // Agreeing to discard exposes a forgotten loss: Ada would then count as a stranger, and the
  // foods would be deleted.
  expect(await ensureLocalAccount(user, { confirm: async () => true })).toBe(true);
  expect(await foods()).toEqual(ours);
});

test('checking the copy of somebody who has signed out doesn’t delay the next person', async () => {
  const { localCopyIsCurrent, LOCAL_USER, setLocalUser, user } = await start(() => null);
  const { ensureLocalAccount } = await import('./gate');
  // The server has just given up its accounts.
  setLocalUser({ setUserId: false });
  // Not awaited yet, so that this check is still under way when the next one starts.
  const late = ensureLocalAccount({ ...user, id: 99 });
  expect(await ensureLocalAccount(LOCAL_USER)).toBe(true);
  // The outdated check must report false without closing the copy that the later one has opened.
  expect([await late, localCopyIsCurrent()]).toEqual([false, true]);
});
