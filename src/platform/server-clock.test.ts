/*
 * Plays a server and browser tabs on a device whose clock is wrong by `ahead`, and checks the
 * times that changes get. Fake time moves both clocks together, while `setClock` moves only the
 * device's. Tabs keep their own memory but meet in one stubbed storage, which can refuse writes. A
 * test usually lets its tabs ask the server before it compares their changes with `serverTime`.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { HOUR, MINUTE, SECOND } from '@/domain/lengths-of-time';

/** The server's time. This device's clock is ahead of it by `ahead`. */
const START = Date.parse('2026-03-05T12:00:00.000Z');
let ahead = 0;
let isFull = false;
const stored = new Map<string, string>();
vi.stubGlobal('localStorage', {
  getItem: (key: string) => stored.get(key) ?? null,
  setItem(key: string, value: string) {
    // Only writing fails when the storage is full; older values can still be read.
    if (isFull) throw new DOMException('Full', 'QuotaExceededError');
    stored.set(key, value);
  },
});

const pass = (ms: number) => vi.advanceTimersByTime(ms);
function setClock(next: number) {
  // Takes the old error out before adding the new one, so `serverTime` gives the same result
  // before and after.
  vi.setSystemTime(Date.now() - ahead + next);
  ahead = next;
}
const serverTime = () => Date.now() - ahead;

/** Opens the page in another tab. */
async function openTab() {
  // Without this, the import would return the same module again, and both tabs would share its
  // variables.
  vi.resetModules();
  const { hearAnswer, serverNowIso } = await import('./server-clock');
  return {
    /** Asks the server, which answers in the middle of the time that this takes. */
    ask(takes: number) {
      const asked = Date.now();
      pass(takes / 2);
      const told = new Date(serverTime()).toISOString();
      pass(takes / 2);
      hearAnswer(told, asked);
    },
    /** Returns the time of a change, and how far it is from the server's. */
    change() {
      const made = serverNowIso();
      return { made, off: Date.parse(made) - serverTime() };
    },
  };
}

beforeEach(() => {
  vi.useFakeTimers({ now: START });
  stored.clear();
  [ahead, isFull] = [0, false];
});

test.each([
  ['a right clock and a slow answer', 0, 5 * SECOND, 0, 0],
  ['a clock that is fast', 20 * MINUTE, 100, 0, 50],
  ['a clock that is slow', -20 * MINUTE, 5 * SECOND, 0, 2500],
])('with %s a change is as old as it is, or seems newer', async (_, clock, takes, least, most) => {
  setClock(clock);
  const tab = await openTab();
  // With a clock 20 minutes fast and an answer after 100 ms, the difference lies between -20 min -
  // 50 ms and -20 min + 50 ms. The larger one counts, so the change is 50 ms late.
  tab.ask(takes);
  pass(MINUTE);
  const { made, off } = tab.change();
  expect(made).toMatch(/\+00:00$/);
  expect(off).toBeGreaterThanOrEqual(least);
  expect(off).toBeLessThanOrEqual(most);
});

test('until the server has answered, and after the clock was set, a time is the device’s own', async () => {
  const tab = await openTab();
  expect(tab.change().made).toMatch(/Z$/);
  tab.ask(100);
  setClock(20 * MINUTE);
  expect(tab.change().made).toMatch(/Z$/);
  tab.ask(100);
  expect(tab.change().made).toMatch(/\+00:00$/);
});

test.each([false, true])(
  'each change is later than all that was seen or done before, with full storage: %s',
  async (full) => {
    isFull = full;
    setClock(-20 * MINUTE);
    const tabs = [await openTab(), await openTab()] as const;
    for (const tab of tabs) tab.ask(5 * SECOND);
    const times = [0, 1, 0, 0, 1].map((place) => {
      // The difference is better known now, and smaller.
      if (place) tabs[0].ask(50);
      // Tabs with full storage can't tell each other what they gave, so there only the first one
      // makes changes.
      return Date.parse(tabs[full ? 0 : place]!.change().made);
    });
    // This makes the tab forget the difference. The order now rests on what the server told and on
    // the last given time.
    setClock(-30 * MINUTE);
    times.push(Date.parse(tabs[0].change().made));
    expect(times.toSorted((a, b) => a - b)).toEqual(times);
    // Sorting doesn't reveal equal times, so they are counted too.
    expect(new Set(times).size).toBe(times.length);
  },
);

test('a tab whose storage is full from now on still notices that its clock was set', async () => {
  const tab = await openTab();
  tab.ask(100);
  // The storage keeps the old difference of about zero. If the tab went on reading it, its change
  // would be 20 minutes off.
  isFull = true;
  setClock(20 * MINUTE);
  tab.ask(100);
  expect(tab.change().off).toBeLessThan(SECOND);
});

test('a tab that was in the future for a while takes no order from the others', async () => {
  const tabs = [await openTab(), await openTab()] as const;
  setClock(1000 * 24 * HOUR);
  // Leaves a given time 1000 days ahead in the shared storage. It is more than a minute ahead, so
  // the first tab doesn't continue from it.
  tabs[1].change();
  setClock(-20 * MINUTE);
  tabs[0].ask(5 * SECOND);
  const first = tabs[0].change().made;
  // The quicker answer lowers the lead from 2500 to 25 ms. The next change would come before the
  // first one if it weren't moved to one millisecond after it.
  tabs[1].ask(50);
  expect(Date.parse(tabs[0].change().made)).toBeGreaterThan(Date.parse(first));
});
