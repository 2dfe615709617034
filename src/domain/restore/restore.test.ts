/*
 * Tests how an export is merged into existing data: recognising records, choosing the later
 * version, finding foods for entries and filling up a day. The cases centre on what could create
 * duplicates or overwrite newer data.
 */
import { expect, test } from 'vitest';
import type { DiaryItem } from '../records';
import {
  additionOf,
  replacesExisting,
  knownAgain,
  ExportedIds,
  type DayThere,
  type Marks,
} from './index';

const made = '2026-03-05 12:00:00';
/**
 * The ids of milk and bread are crossed: each one's `id` is the other's `server_id`. Mixing up the
 * two kinds would find the wrong record.
 */
const milk = { id: 1, server_id: 2, name: 'Milk', created_at: made };
const bread = { id: 2, server_id: 1, name: 'Bread', created_at: made };
const walk = { id: 3, server_id: 3, name: 'Walk', date: '2026-03-05', created_at: made };

// All three records share their creation time, so that alone must not be enough. ' milk' matches
// because names are trimmed and compared without case.
test.each<[string, Marks, Marks | undefined]>([
  ['a number of another server is no sign', { id: 9, server_id: 1, name: 'Milk' }, undefined],
  ['its server and its name', { id: 9, server_id: 2, name: ' milk' }, milk],
  ['renamed since', { id: 1, created_at: '2026-03-05T12:00:00.000+00:00', name: 'Oat' }, milk],
  ['another number since', { id: 77, created_at: made, name: 'Bread' }, bread],
  ['made at the same moment', { id: 77, created_at: made, name: 'Butter' }, undefined],
  ['brought along with others', { ...walk, id: 77, server_id: 0 }, walk],
  ['of another day', { ...walk, id: 77, server_id: 0, date: '2026-03-06' }, undefined],
  ['nothing known of it', { name: 'Milk' }, undefined],
])('an exported record is recognised: %s', (_, exported, expected) => {
  expect(knownAgain([bread, milk, walk])(exported)).toBe(expected);
});

test('of an imported and a stored record the later one stays, and deleted ones come back', () => {
  const at = (updated_at: string, deleted_at?: string) => ({ updated_at, deleted_at });
  // The time without a zone is read as UTC, so 10:00Z is earlier than 11:00 and the stored record
  // stays.
  expect(replacesExisting(at('2026-03-05T10:00:00Z'), at('2026-03-05 11:00:00'))).toBe(false);
  expect(replacesExisting(at('2026-03-05T12:00:00+00:00'), at('2026-03-05 11:00:00'))).toBe(true);
  // Equal times keep the stored record, so restoring again replaces nothing.
  expect(replacesExisting(at(made), at(made))).toBe(false);
  expect(replacesExisting(at(made), at('2026-03-06', '2026-03-06'))).toBe(true);
  expect(replacesExisting(at(made), undefined)).toBe(true);
});

test('imported entries find their foods, also in split recipes', () => {
  const links = new ExportedIds<string>();
  links.add('foods', { id: 1, server_id: 2 }, 'milk here');
  links.add('meals', { id: 1 }, 'soup here');
  const link = (item: object, here?: string) => ({ ...item, name: here ?? 'nothing' }) as DiaryItem;
  // The parts are found by server id 2 and by local id 1. Local id 2 is unknown, although a food
  // has that number on the server.
  const soup = { id: 1, is_recipe: 1, _splitItems: [{ food_server_id: 2 }, { id: 1 }, { id: 2 }] };
  expect(links.relink(soup as unknown as DiaryItem, link)).toMatchObject({
    name: 'soup here',
    _splitItems: [{ name: 'milk here' }, { name: 'milk here' }, { name: 'nothing' }],
  });
});

test('an imported day adds missing entries, and none twice', () => {
  const entry = (uuid: string, more = {}) => ({ uuid, name: uuid, ...more }) as DiaryItem;
  const there: DayThere = {
    items: [entry('lunch'), entry('edited', { updatedAt: '2026-03-05T13:00:00Z' })],
    water: [],
    body_stats: { weight: 80, waist: null },
    notes: 'slept well',
    completed_meals: [1],
  };
  // The lists are texts, as in early exports. 'edited' has no time, so it counts as older than the
  // stored entry; 'of old' has no uuid and gets one made from its content.
  const exported = {
    date: '2026-03-05',
    items: JSON.stringify([entry('edited'), entry('deleted'), { name: 'of old' }, null]),
    body_stats: { weight: 79, waist: 90 },
    notes: 'older',
    completed_at: made,
    completed_meals: '[0,1]',
  };
  const isDeleted = (uuid: string) => uuid === 'deleted';
  const addition = additionOf(exported, there, isDeleted)!;
  expect(addition).toMatchObject({
    items: [{ name: 'deleted' }, { name: 'of old' }],
    body_stats: { waist: 90 },
    notes: null,
    completed_at: made,
    completed_meals: [0],
  });
  // This is the day once the addition is stored. The made-up uuids must come out the same the
  // second time, or the entries would be added again.
  const after = {
    ...there,
    completed_at: made,
    completed_meals: [0, 1],
    body_stats: exported.body_stats,
    items: [...there.items, ...addition.items],
  };
  expect(additionOf(exported, after, isDeleted)).toBeNull();
});
