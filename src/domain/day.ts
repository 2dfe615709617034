import type { DiaryDay, DiaryWritePayload } from './records';

const uuids = (entries: { uuid: string }[]) => entries.map(({ uuid }) => uuid);
const gone = (before: { uuid: string }[], after: { uuid: string }[]) => {
  const left = new Set(uuids(after));
  return uuids(before).filter((uuid) => !left.has(uuid));
};

/** What a write of the changed day carries; what it lacks from the day before was deleted. */
export function writePayload(before: DiaryDay, after: DiaryDay): DiaryWritePayload {
  return {
    items: after.items,
    body_stats: after.body_stats,
    water: after.water,
    notes: after.notes ?? '',
    deleted_uuids: {
      items: gone(before.items, after.items),
      water: gone(before.water, after.water),
    },
  };
}
