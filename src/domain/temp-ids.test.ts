/*
 * Checks that finding and replacing temporary ids agree on which fields hold references.
 */
import { expect, test } from 'vitest';
import { serverId } from './ids';
import { remapTempIds, remapTempPath, tempIdsIn } from './temp-ids';

test('ids that were made offline are replaced by the server’s, or dropped', () => {
  // `quantity` is negative too, but it isn't a field that links records, so -2 must survive.
  const meal = { id: -1, quantity: -2, items: [{ id: -3, food_server_id: -3 }, { id: 4 }] };
  expect([...tempIdsIn(meal)]).toEqual([-1, -3]);
  const idOf = (id: number) => (id === -3 ? serverId(30) : undefined);
  expect(remapTempIds(meal, idOf)).toEqual({
    quantity: -2,
    items: [{ id: 30, food_server_id: 30 }, { id: 4 }],
  });
  expect(remapTempPath('/api/foods/-3/used?date=2026-03-05', () => 30)).toBe(
    '/api/foods/30/used?date=2026-03-05',
  );
});
