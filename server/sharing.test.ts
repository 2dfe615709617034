/*
 * Checks who gets to see whose foods and recipes, with a new server and three new people for each
 * test. One person shares something through the API, then the names in the group lists of the
 * others are compared with what they should see.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { MINUTE } from '@/domain/lengths-of-time';
import { pushed } from '../tests/support/pushed';
import { Client, serve } from '../tests/support/serve';

let server: Awaited<ReturnType<typeof serve>>;
let [ada, ben, cleo]: Client[] = [];
beforeEach(async () => {
  server = await serve();
  // The sign-ups are awaited one after another, so Ada is the first. The test of the server-wide
  // switch relies on this: she may turn it, Ben may not.
  [ada, ben, cleo] = [
    await server.signUp('Ada'),
    await server.signUp('Ben'),
    await server.signUp('Cleo'),
  ];
});
afterEach(() => server.stop());

const names = async (who: Client, path: string) =>
  (await who.get(path)).map(({ name }: { name: string }) => name);

test('all foods or recipes can be shared at once, and only by their owner', async () => {
  const { user } = await ben!.get('/auth/me');
  await cleo!.post('/foods', { name: 'Oats' });
  await cleo!.post('/meals', { name: 'Soup', items: [] });
  await cleo!.post('/meals', { name: 'Stew', items: [], is_recipe: 1 });
  const share = (targets: string[], visibility: string, user_ids: number[] = []) =>
    cleo!.post('/foods/bulk-share', { targets, visibility, user_ids });
  await share(['foods'], 'specific', [user.id]);
  await share(['recipes'], 'group');
  expect(await names(ben!, '/foods?group=1')).toEqual(['Oats']);
  expect(await names(ada!, '/foods?group=1')).toEqual([]);
  // Soup is a meal but no recipe, so sharing the recipes must not show it.
  expect(await names(ada!, '/meals?group=1')).toEqual([]);
  expect(await names(ada!, '/meals?group=1&recipes=1')).toEqual(['Stew']);

  const put = async (who: Client, key: string, value: string) =>
    (await who.send('PUT', '/app-config', { key, value })).status;
  expect(await put(cleo!, 'bulk_vis_foods', 'specific')).toBe(200);
  expect(await put(cleo!, 'bulk_users_foods', `[${user.id}]`)).toBe(200);
  const chosen = { visibility: 'specific', user_ids: [user.id] };
  expect((await cleo!.get('/app-config/sharing')).bulk.foods).toEqual(chosen);
  expect((await ben!.get('/app-config/sharing')).bulk.foods.visibility).toBe('private');

  expect(await put(ben!, 'sharing_enabled', 'false')).toBe(403);
  expect(await put(ada!, 'sharing_enabled', 'false')).toBe(200);
  // Oats were shared with Ben by name, yet the switch hides them, too.
  expect(await names(ben!, '/foods?group=1')).toEqual([]);
});

test('new foods are shared from a phone, too, but not those from before the choice', async () => {
  const minutesAgo = (count: number) => new Date(Date.now() - count * MINUTE).toISOString();
  // The cheese is 9 minutes old, the choice 5 and the bread 1, so only the bread came after the
  // choice. All three arrive in one push, so the times they carry must decide, not the order of
  // arrival.
  const food = (name: string, minutes: number) =>
    pushed.food({ name, created_at: minutesAgo(minutes), updated_at: minutesAgo(minutes) });
  const choice = { key: 'defaultShareVisibility', value: 'group', updated_at: minutesAgo(5) };
  await ada!.post('/sync/push', {
    client_now: minutesAgo(0),
    foods: [food('Diary of cheese', 9), food('Bread', 1)],
    settings: [choice],
  });
  expect(await names(ben!, '/foods?group=1')).toEqual(['Bread']);
});
