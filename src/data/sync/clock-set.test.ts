/*
 * Plays a phone with a wrong clock against a server and a second client, the laptop, and checks
 * which of several competing changes survives. Tests shift the phone's time through one shared
 * object, which the replaced clock module reads anew at each call, so the time can jump in the
 * middle of a run. Corrections are then made on both sides, and a sync decides between them by
 * their times.
 */
import { expect, test, vi } from 'vitest';
import { localId } from '@/domain/ids';
import { HOUR } from '@/domain/lengths-of-time';
import { startSignedIn } from '../../../dev/phone/signed-in';

/** Only the phone's clock is wrong. */
const clock = vi.hoisted(() => ({ ahead: 0 }));
// Vitest moves this call above the imports, so the factory can use `clock` because that is hoisted
// as well.
vi.mock('@/platform/clock', () => {
  const now = () => new Date(Date.now() + clock.ahead);
  return { now, nowIso: () => now().toISOString() };
});

test.each([
  ['fast', 3 * HOUR, false],
  ['fast', 3 * HOUR, true],
  ['slow', -3 * HOUR, false],
  ['slow', -3 * HOUR, true],
])(
  'after a %s clock is corrected offline, changes win over earlier versions, but not over later ones',
  async (_, ahead, isRestarted) => {
    // Set before the phone starts, so its first sync already measures the server's time against
    // the wrong clock. For a clock 3 hours fast, the stored offset is about -3 hours.
    clock.ahead = ahead;
    const { laptop, faults, restart, ...first } = await startSignedIn();
    const { id } = await laptop.post('/foods', { name: 'Oats' });
    await laptop.put('/settings', { key: 'energyUnit', value: 'kcal' });
    await first.fullSync();

    // The clock jumps while no request is running. The changes below are therefore made while the
    // offset from the wrong clock is still stored.
    clock.ahead = 0;
    const { db, fullSync } = isRestarted ? await restart() : first;
    const [food] = await db.dbGetFoods();
    await db.dbUpdateFood(localId(food!.id), { ...food!, name: 'Mine' });
    const { setSetting } = await import('@/app/settings');
    setSetting('energyUnit', 'kJ');
    await db.dbUpsertSetting('energyUnit', 'kJ');
    faults.loseAnswer('POST /api/sync/push', 1);
    await fullSync();
    expect(await laptop.get(`/foods/${id}`)).toMatchObject({ name: 'Mine' });
    expect(await laptop.get('/settings')).toMatchObject({ energyUnit: 'kJ' });

    // The laptop's edit really is the last one. If the phone's push had left a time hours ahead on
    // the server, this edit would look older and get lost.
    await laptop.put(`/foods/${id}`, { name: 'Later' });
    expect(await fullSync(false, true)).toEqual({ ok: true });
    expect(await laptop.get(`/foods/${id}`)).toMatchObject({ name: 'Later' });
    expect(await db.dbGetFoods()).toMatchObject([{ name: 'Later' }]);
  },
);

test('a slow first push doesn’t overwrite later corrections', async () => {
  clock.ahead = 0;
  const { laptop, db, faults, fullSync, soon } = await startSignedIn();
  const food = await db.dbCreateFood({ name: 'Otas', nutrition: {} });
  faults.delay('POST /api/sync/push', 1000, 1);
  // Not awaited yet, because the correction has to fall between the sending of the push and its
  // answer.
  const run = fullSync();
  await soon('/api/sync/push');
  await db.dbUpdateFood(localId(food.id), { ...food, name: 'Oats' });
  await run;
  // The answer to the first push covers only the misspelt name, so the correction must still be
  // waiting for this second sync. The list below also has to hold exactly one food.
  await fullSync();
  expect(await laptop.get('/foods')).toMatchObject([{ name: 'Oats' }]);
});

test('on a phone whose clock is two minutes slow, the last of three corrections counts', async () => {
  clock.ahead = -2 * 60_000;
  const { laptop, restart, fullSync, soon } = await startSignedIn();
  // The module is imported at each call rather than once, because the phone restarts between the
  // corrections.
  const weigh = async (weight: number) => {
    const { saveBodyStats } = await import('@/day');
    await saveBodyStats({ weight }, '2026-03-05');
  };
  await weigh(80);
  await fullSync();
  await new Promise((resolve) => setTimeout(resolve, 1000));
  await weigh(81);
  await soon('/api/diary/2026-03-05');
  const day = () => laptop.get('/diary/2026-03-05');
  await vi.waitFor(async () => expect(await day()).toMatchObject({ body_stats: { weight: 81 } }));

  const after = await restart();
  // If the server stored 81 at 12:00, this phone's clock says about 11:58 now. With that raw time
  // 82 would look older than 81 and lose, so the offset has to be known after the restart, too.
  await weigh(82);
  expect(await after.fullSync()).toEqual({ ok: true });
  expect(await day()).toMatchObject({ body_stats: { weight: 82 } });
  expect(await after.db.dbGetDiaryDate('2026-03-05')).toMatchObject({ body_stats: { weight: 82 } });
});
