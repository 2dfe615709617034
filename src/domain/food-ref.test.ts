/*
 * Checks that `diaryFoodRef` prefers the server's id of a food, and otherwise takes an item's own
 * id as local on the phone and as the server's on the web, unless the food was never sent.
 */
import { expect, test } from 'vitest';
import { diaryFoodRef } from './food-ref';
import { localId, serverId } from './ids';

test('entries are matched with their food, on the phone and on the web', () => {
  const known = { id: localId(3), food_server_id: serverId(7) };
  const unsent = { id: localId(3), food_server_id: null };
  const old = { id: localId(3) };
  expect([known, unsent, old, {}, null].map((item) => diaryFoodRef(item, true))).toEqual([
    { serverId: 7 },
    { localId: 3, unsent: true },
    { localId: 3, unsent: false },
    null,
    null,
  ]);
  expect([known, unsent, old].map((item) => diaryFoodRef(item))).toEqual([
    { serverId: 7 },
    null,
    { serverId: 3 },
  ]);
});
