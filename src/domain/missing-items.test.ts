/*
 * Checks that an ingredient is reported as missing only if it has ids and none of them is in the
 * lists.
 */
import { expect, test } from 'vitest';
import { localId, serverId } from './ids';
import { missingItemNames } from './missing-items';

const item = (name: string, ids: object) => ({ name, nutrition: {}, ...ids });

test('only entries whose food is in no list count as missing', () => {
  const items = [
    item('Known by its number on the server', { food_server_id: 7, id: 99 }),
    item('Gone', { id: 12 }),
    item('', { id: 13 }),
    item('Typed in', {}),
  ];
  const foods = [{ id: localId(1), server_id: serverId(7) }];
  expect(missingItemNames(items, [foods, [], null])).toEqual(['Gone']);
  // Lists without a single record prove nothing, for example before they are loaded, so even
  // "Gone" isn't reported.
  expect(missingItemNames(items, [[], []])).toEqual([]);
  expect(missingItemNames(null, [foods])).toEqual([]);
});
