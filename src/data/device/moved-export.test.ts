/*
 * Checks that exports taken before a move still match the same records after it. A signed-in phone
 * creates records, and both its own export and that of its first server are kept. The records are
 * then renamed, the phone leaves that server, and a hand-over brings them to a second one.
 * Importing the old exports there and on the phone must change nothing.
 */
import { expect, onTestFinished, test } from 'vitest';
import type { Fast } from '@/domain/records';
import { startSignedIn } from '../../../dev/phone/signed-in';
import { serve, type Client } from '../../../tests/support/serve';

const DATE = '2026-03-05';
const EVER = ['1900-01-01', '2999-12-31'] as const;
const PASSWORD = 'Correct horse 1';

const everythingOf = async (person: Client) => ({
  foodList: await person.get('/foods'),
  meals: await person.get('/meals'),
  activity: await person.get(`/activity?from=${EVER[0]}&to=${EVER[1]}`),
  fasts: await person.get('/fasts'),
});

test('after a move to a new server, records of older exports are recognised, even renamed ones', async () => {
  const { laptop, fullSync } = await startSignedIn();
  const { ZvApi } = await import('@/data/api');
  const milk = await ZvApi.createFood({ name: 'Milk', nutrition: {} });
  const porridge = { name: 'Porridge', nutrition: {}, items: [{ ...milk }] };
  const meal = await ZvApi.createMeal(porridge);
  const run = await ZvApi.createActivity({ date: DATE, name: 'Run', kcal: 300 });
  const fast = await ZvApi.post<Fast>('/api/fasts/start', { goal_hours: 14 });
  await ZvApi.post(`/api/fasts/${fast.id}/end`);
  await laptop.post('/foods', { name: 'Bread' });
  await laptop.put('/settings', { key: 'defaultShareVisibility', value: 'group' });
  // Brings both sides level before the two exports are read, so that the phone's also holds Bread,
  // which was made on the laptop.
  expect(await fullSync()).toEqual({ ok: true });
  const ofServer = await everythingOf(laptop);
  const ofPhone = {
    foodList: await ZvApi.getFoods(),
    meals: await ZvApi.getMeals(),
    activity: await ZvApi.getActivityRange(...EVER),
    fasts: await ZvApi.get('/api/fasts'),
  };
  // These renames come after both exports, which therefore still say Milk, Porridge and Run. An
  // import that matched by name would add those again.
  await ZvApi.updateFood(milk.id, { ...milk, name: 'Oat milk' });
  await ZvApi.updateMeal(meal.id, { ...meal, name: 'Breakfast' });
  await ZvApi.updateActivity(run.id, { name: 'Long run' });

  const next = await serve();
  onTestFinished(next.stop);
  const { url } = next.anybody;
  await next.anybody.post('/auth/register', { username: 'ann', password: PASSWORD });
  const { signInAt } = await import('@/data/account/connect');
  const { leaveServer } = await import('@/data/account/leave');
  await leaveServer();
  const { uploadLocalToServer } = await import('./hand-over');
  const session = await signInAt(url, 'ann', PASSWORD);
  expect(await uploadLocalToServer({ url, session })).toMatchObject({ errors: [] });

  const there = await next.signUp('ann');
  const shown = async () => {
    const { foodList, meals, activity, fasts } = await everythingOf(there);
    const names = (rows: { name: string }[]) => rows.map(({ name }) => name).sort();
    return [names(foodList), names(meals), names(activity), fasts.length];
  };
  const all = [['Bread', 'Oat milk'], ['Breakfast'], ['Long run'], 1];
  expect(await shown()).toEqual(all);
  // Two exports into two places make four imports, and each of them has to recognise the renamed
  // records.
  for (const exported of [ofServer, ofPhone]) {
    await there.post('/data/import', exported);
    await ZvApi.importData(exported as never);
  }
  expect(await shown()).toEqual(all);
  expect((await ZvApi.getFoods()).map(({ name }) => name).sort()).toEqual(all[0]);
  const { foodList } = await everythingOf(there);
  // The first server's default visibility was "group", but the foods have to be private on the new
  // one.
  expect(foodList).toMatchObject([{ visibility: 'private' }, { visibility: 'private' }]);
});
