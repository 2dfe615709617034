/*
 * Checks which messages a server sends to a person's push service and mailbox, and when. Before
 * each test a server starts under a faked clock and Robin signs up with ntfy as push service. A
 * test then chooses settings, moves the clock with `passUntil` or sends data like a device, and
 * reads with `told` what has arrived. `told` returns each message once and `seen` remembers how
 * far it got, so even a call whose result is dropped changes what the next one returns.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { addDays } from '@/domain/dates';
import { MINUTE } from '@/domain/lengths-of-time';
import { OPEN_NIGHT } from '@/domain/readings';
import { pause } from '@/platform/pause';
import { serve, type Client } from '../tests/support/serve';
import { connect } from '../tests/support/wear';

/**
 * A Wednesday, which the weekly summary relies on. Daylight saving starts in Los Angeles four days
 * later, so the fixed offset in `clock` is right for this day and the next.
 */
const TODAY = '2026-03-04';

let server: Awaited<ReturnType<typeof serve>>;
let robin: Client;
let push: string;

/** A moment in Los Angeles, where Robin lives; the server's own clock is elsewhere. */
const clock = (time: string, date = TODAY) => Date.parse(`${date}T${time}:00-08:00`);
/**
 * This can only go forward from the present faked time. The time is meant in Los Angeles, even
 * after Robin has chosen another zone.
 */
const passUntil = (time: string, date?: string) =>
  vi.advanceTimersByTimeAsync(clock(time, date) - Date.now());

const choose = (settings: object) => robin.put('/settings/bulk', { settings });
const log = (date: string, meal: number) => {
  const soup = { uuid: `${date} ${meal}`, meal, name: 'Soup', quantity: 1 };
  return robin.put(`/diary/${date}`, { items: [{ ...soup, nutrition: { calories: 1900 } }] });
};

let seen = 0;
/** What has arrived at ntfy since this was last asked. */
async function told(): Promise<string[]> {
  // Nothing says that a message won't come, so this waits for a moment.
  await pause(100);
  const all: { title: string; message: string }[] = await (await fetch(`${push}/messages`)).json();
  // Arguments are evaluated from left to right, so `slice` gets the old count before `seen` is set
  // to the new one. With 1 seen and 3 there, this is `slice(1, 3)`.
  return all.slice(seen, (seen = all.length)).map(({ title, message }) => `${title} ${message}`);
}

beforeEach(async () => {
  // This comes before `serve`, so that the server's intervals are faked from the start.
  // `setTimeout` stays real, so requests and the pause in `told` take real time.
  vi.useFakeTimers({ toFake: ['Date', 'setInterval', 'clearInterval'], now: clock('11:30') });
  vi.spyOn(console, 'warn').mockReturnValue();
  server = await serve('', undefined, { keepsTime: true });
  push = `${new URL(server.services.withings).origin}/push`;
  seen = 0;
  robin = await server.signUp('Robin');
  await choose({
    timezone: 'America/Los_Angeles',
    distUnit: 'km',
    notifPushService: 'ntfy',
    ntfyUrl: `${push}/ntfy`,
    ntfyTopic: 'robin',
  });
});
afterEach(async () => {
  vi.useRealTimers();
  await server.stop();
});

const LUNCH = '🍽️ Lunch: what did you have? Log it while you remember.';

test('lunch that is logged at 11:50 gets no reminder at 12:00', async () => {
  await choose({ notifMealReminders: true });
  await passUntil('11:50');
  await log(TODAY, 1);
  await passUntil('13:00');
  expect(await told()).toEqual([]);
  await passUntil('11:59', '2026-03-05');
  // Drops what has come since 13:00 the day before, such as the reminder for snacks, so that the
  // next check sees only what 12:00 brings.
  await told();
  await passUntil('12:00', '2026-03-05');
  expect(await told()).toEqual([LUNCH]);
  await passUntil('13:00', '2026-03-05');
  expect(await told()).toEqual([]);
});

// Lunch is due at 12:00 and snacks at 15:00. Five minutes late, the reminder for lunch is still
// sent; sixteen minutes late, it isn't. In the last case lunch is three hours old and dropped,
// while snacks are due just then.
test.each([
  ['11:55', '12:05', [LUNCH]],
  ['11:55', '12:16', []],
  ['11:00', '15:00', ['🍽️ Snacks: what did you have? Log it while you remember.']],
])(
  'a server that is off from %s to %s sends the missed reminders that are still useful',
  async (from, to, messages) => {
    // The clock starts at 11:30, but one case switches off at 11:00, and `passUntil` can't go
    // back.
    vi.setSystemTime(clock('10:59'));
    await choose({ notifMealReminders: true });
    await passUntil(from);
    // The old server's intervals have to go, or they would keep firing beside the new ones.
    // Setting the time jumps over the gap without running any timer, as if the server had been
    // off.
    await server.restart(() => {
      vi.clearAllTimers();
      vi.setSystemTime(clock(to));
    });
    await vi.advanceTimersByTimeAsync(MINUTE);
    expect(await told()).toEqual(messages);
  },
);

/** Restarts the server at once. */
const restart = () => server.restart(() => vi.clearAllTimers());

test('a message that the push service refused is sent again, also after a restart, and arrives once', async () => {
  await choose({ notifMealReminders: true, notifWeighIn: true, notifWeighInTime: '11:59' });
  const heal = server.faults.answer('POST /push/ntfy/robin', 503, {});
  await passUntil('12:01');
  // Only gives the refused attempts time to finish; the result doesn't matter.
  await told();
  // Until the service takes a message, the phones remind.
  expect(await robin.get('/settings/push-state')).toEqual({ refused: true });
  await restart();
  // The service recovers only after the restart, so what arrives now must come from what the
  // server has stored, not from its memory.
  heal();
  await passUntil('12:10');
  expect(await told()).toEqual(['⚖️ Time to step on the scale Best before breakfast.', LUNCH]);
  expect(await robin.get('/sync/pull')).toMatchObject({ push_refused: false });
  // Another restart shows that the server also keeps which messages have been delivered.
  await restart();
  await passUntil('12:20');
  expect(await told()).toEqual([]);
});

test('nobody who has just stood on a connected scale is told to do so', async () => {
  const weight = async () => (await robin.get(`/wellness/withings/data?date=${TODAY}`))[TODAY];
  await choose({ notifWeighIn: true, notifWeighInTime: '12:00', withingsSyncMode: 'manual' });
  await connect(server, robin, 'withings');
  await passUntil('12:00');
  await vi.waitFor(async () => expect(await told()).toHaveLength(1));
  // In manual mode the reminder comes without the scale having been asked, so there is no weight
  // yet.
  expect(await weight()).toBeUndefined();

  await choose({ notifWeighInTime: '12:20', withingsSyncMode: 'auto' });
  await passUntil('12:20');
  // Waits until the weight has been fetched. Otherwise an empty list could just mean that the
  // server wasn't done.
  await vi.waitFor(async () => expect(await weight()).toHaveProperty('weight_kg'));
  expect(await told()).toEqual([]);
});

test('a push service that delivers but answers too late gets each message once', async () => {
  const { timeout } = AbortSignal;
  // Cuts the server's patience to 50 real milliseconds, whatever it asks for. The original
  // function is taken out beforehand, because calling it by its name here would call this mock
  // again.
  vi.spyOn(AbortSignal, 'timeout').mockImplementation(() => timeout.call(AbortSignal, 50));
  await choose({ notifMealReminders: true });
  // The service notes the message but holds back its answer. The server can't tell that it
  // arrived, yet must not send it again.
  const heal = server.faults.hold('POST /push/ntfy/robin');
  await passUntil('12:01');
  expect(await told()).toEqual([LUNCH]);
  await passUntil('12:05');
  expect(await told()).toEqual([]);
  heal();
  vi.mocked(AbortSignal.timeout).mockRestore();
});

test('somebody who travels west and has 12:00 twice gets one reminder for lunch', async () => {
  await choose({ notifMealReminders: true });
  await passUntil('12:10');
  expect(await told()).toEqual([LUNCH]);
  await choose({ timezone: 'America/Anchorage' });
  // Anchorage is an hour behind Los Angeles, so this is 12:10 there and Robin's clock has passed
  // 12:00 a second time.
  await passUntil('13:10');
  expect(await told()).toEqual([]);
});

test('a fast from any device reminds of its goal, but not once it has ended', async () => {
  await choose({ fastingEnabled: true, language: 'de' });
  const fast = await robin.post('/fasts/start', { goal_hours: 1 });
  await passUntil('12:29');
  expect(await told()).toEqual([]);
  await passUntil('12:31');
  expect(await told()).toEqual([expect.stringContaining('Fastenziel von 1,0 h')]);
  await robin.post(`/fasts/${fast.id}/end`);
  // This fast would reach its goal at about 13:31, well before the last check, if it weren't ended
  // at once.
  const next = await robin.post('/fasts/start', { goal_hours: 1 });
  await robin.post(`/fasts/${next.id}/end`);
  await passUntil('15:00');
  expect(await told()).toEqual([]);
});

test.each([
  ['13:45', 1],
  ['13:43', 0],
])(
  'a fast whose goal was at %s, and that a phone sends at 14:00, gives the right number of messages',
  async (goal, count) => {
    await choose({ fastingEnabled: true });
    await passUntil('14:00');
    // The goal is an hour after the start, so a goal at 13:45 means a start at 12:45. When the
    // phone sends the fast at 14:00, a goal 15 minutes ago is still announced, one 17 minutes ago
    // isn't.
    const start_at = new Date(clock(goal) - 60 * MINUTE).toISOString();
    await robin.post('/sync/push', { fasts: [{ client_id: 1, start_at, goal_hours: 1 }] });
    await passUntil('14:20');
    expect(await told()).toHaveLength(count);
  },
);

test('the weekly summary comes by mail, too, even without a push service', async () => {
  // Lets Node accept the test mail server's certificate without checking it. This holds for the
  // whole process, so it is undone at the end.
  vi.stubEnv('NODE_TLS_REJECT_UNAUTHORIZED', '0');
  const box = { smtp_host: '127.0.0.1', smtp_port: String(server.mail.port) };
  for (const [key, value] of Object.entries({ ...box, smtp_from: 'food@example.org' }))
    await robin.put('/app-config', { key, value });
  await robin.put('/auth/profile', { email: 'robin@example.org' });
  await choose({ notifWeeklySummary: true, weeklySummaryDay: 3, weeklySummaryTime: '12:00' });
  // Only days with entries count: 3,800 kcal over two days are 1,900 a day, where a division by
  // seven would give 543.
  for (const ago of [1, 2]) await log(addDays(TODAY, -ago), 1);
  await passUntil('12:00');
  const lines = '1,900 kcal a day · Calorie goal kept on 2 of 2 days';
  expect(await told()).toEqual([`📊 Your week ${lines}`]);
  await vi.waitFor(() => expect(server.mail.letters).toHaveLength(1));
  expect(server.mail.letters[0]).toMatchObject({
    to: ['robin@example.org'],
    text: expect.stringContaining(lines.replace(' · ', '\n')),
  });
  // A later time on the same day brings a second summary, which now has only the mail to go by.
  await choose({ notifPushService: 'none', weeklySummaryTime: '12:30' });
  await passUntil('12:30');
  await vi.waitFor(() => expect(server.mail.letters).toHaveLength(2));
  vi.unstubAllEnvs();
});

test('people are told once about what their watch has measured', async () => {
  const reading = (metric_type: string, value: number, date = TODAY, source = 'fitbit') => ({
    date,
    source,
    metric_type,
    value,
  });
  const run = {
    source: 'fitbit',
    activity_name: 'Running',
    duration_ms: 1_800_000,
    distance_km: 5,
  };
  // The eight days before today, all at 50 bpm, give the usual value that later readings are
  // compared with. They are sent before alerts are switched on.
  const days = Array.from({ length: 8 }, (_, ago) => addDays(TODAY, -1 - ago));
  await robin.post('/sync/push', { wellness: days.map((day) => reading('resting_hr', 50, day)) });
  await choose({ notifWellnessAlerts: true, notifWorkoutSummary: true });
  await choose({ notifGoalCelebrations: true });
  await choose({ goals: { steps: { min: 10_000 } } });

  // 90 bpm is far above the usual 50, but the night is marked as still open, so its value doesn't
  // count yet.
  const night = { ...reading('resting_hr', 90), metadata: OPEN_NIGHT };
  await robin.post('/sync/push', { wellness: [night] });
  expect(await told()).toEqual([]);
  await robin.post('/sync/push', {
    wellness: [reading('steps', 12_000), reading('resting_hr', 58)],
    workouts: [0, 1, 2].map((ago) => ({ ...run, source_id: `${ago}`, date: addDays(TODAY, -ago) })),
  });
  const workout = '🏅 Running 30:00 · 5.00 km';
  // Three runs were sent, from today, yesterday and the day before, but only two are announced:
  // the oldest is too long ago.
  expect(await told()).toEqual([
    "👟 Step Goal Reached! You've walked 12,000 steps — goal was 10,000!",
    '💛 Be good to yourself today Resting Heart Rate: 58 bpm, usually 50 bpm',
    workout,
    workout,
  ]);
  // Devices can't claim a message that was sent, not even on the next day.
  const claim = (key: string, date?: string) =>
    robin.post('/settings/claim-celebration', { key, date });
  expect(await claim('steps_hit')).toEqual({ fired: false });
  await passUntil('00:10', '2026-03-05');
  expect(await claim('workout fitbit 0', TODAY)).toEqual({ fired: false });
  // The step goal can be reached anew each day, so its key is free again after midnight, while the
  // workout's stays taken for its date.
  expect(await claim('steps_hit')).toEqual({ fired: true });

  const ofPhone = reading('steps', 12_000, '2026-03-05', 'health_connect');
  // The step goal of the new day has just been claimed, and `reading` dates the heart rate to the
  // day before, whose alert was sent already.
  await robin.post('/sync/push', { wellness: [ofPhone, reading('resting_hr', 60)] });
  expect(await told()).toEqual([]);
});

test('a workout’s message that the push service refused is sent after a restart, once', async () => {
  await choose({ notifWorkoutSummary: true });
  const heal = server.faults.answer('POST /push/ntfy/robin', 503, {});
  const yoga = { source: 'fitbit', source_id: '1', date: TODAY, activity_name: 'Yoga' };
  await robin.post('/sync/push', { workouts: [yoga] });
  await told();
  // No faked time passes between the refusal and the restart, so the message must have been stored
  // when the workout came in.
  await restart();
  heal();
  await passUntil('11:35');
  expect(await told()).toEqual([expect.stringContaining('🏅 Yoga')]);
  await passUntil('11:50');
  expect(await told()).toEqual([]);
});
