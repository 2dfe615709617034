import { isTempId, type TempId } from '@/domain/ids';
import { mergeDay } from '@/domain/merge-day';
import { remapTempIds, tempIdsIn } from '@/domain/temp-ids';
import { foodToWire, mealToWire } from '@/domain/wire';
import {
  isoTime,
  nameOf,
  type CatalogEntry,
  type DayEntry,
  type OutboxEntry,
  type RequestEntry,
  type SettingEntry,
  type Table,
} from './entries';
import { changeOf } from './merge';

/** All that waits to be said of one thing, made one. */
export interface Parcel {
  /** Names the thing. */
  name: string;
  table: Table | 'diary' | 'settings' | 'requests';
  entries: OutboxEntry[];
  /** Its line in a push, or the body of its request. */
  content: Record<string, unknown>;
}

/** Earlier versions kept foods and meals as screens have them. */
function wireOf(table: Table, data: Record<string, unknown>) {
  if (!('imgUrl' in data)) return data;
  return (table === 'foods' ? foodToWire : mealToWire)(data as never);
}

function rowOf(entries: CatalogEntry[]) {
  const last = entries.at(-1)!;
  const { id, table = 'foods' } = last;
  const isNew = isTempId(id);
  const isGone = last.action === 'delete';
  const data = Object.assign({}, ...entries.map((entry) => entry.data));
  const { id: _id, _pending, ...rest } = wireOf(table, data) as Record<string, unknown>;
  const updated_at = isoTime(last.at);
  const client_key = entries.find((entry) => entry.client_key)?.client_key;
  return {
    ...rest,
    ...(isNew
      ? { client_id: id, server_id: null, client_key }
      : { client_id: null, server_id: id }),
    updated_at,
    deleted_at: isGone ? updated_at : null,
  };
}

function dayOf(entries: DayEntry[]) {
  const { date, at, server_id = null } = entries.at(-1)!;
  const { body_stats_at = {}, ...change } = entries.map(changeOf).reduce(mergeDay);
  const measured = Object.values(body_stats_at).sort();
  return {
    client_id: null,
    server_id,
    date,
    ...change,
    ...('notes' in change && { notes: change.notes ?? '' }),
    // The server dates body stats by it, and nothing else: a later snack makes no weight newer.
    updated_at: measured.at(-1) ?? isoTime(at),
    deleted_at: null,
  };
}

const settingOf = (entries: SettingEntry[]) => {
  const { key, at } = entries.at(-1)!;
  return { key, updated_at: isoTime(at) };
};

const bodyOf = (entries: RequestEntry[]) => Object.assign({}, ...entries.map(({ body }) => body));

const ROLES = {
  diary: (entries: DayEntry[]) => ({ table: 'diary', content: dayOf(entries) }),
  catalog: (entries: CatalogEntry[]) => ({
    table: entries[0]!.table ?? 'foods',
    content: rowOf(entries),
  }),
  setting: (entries: SettingEntry[]) => ({ table: 'settings', content: settingOf(entries) }),
  request: (entries: RequestEntry[]) => ({ table: 'requests', content: bodyOf(entries) }),
} as Record<OutboxEntry['type'], (entries: OutboxEntry[]) => Pick<Parcel, 'table' | 'content'>>;

/** Made and deleted before the server could hear of it: it never has to. */
export const isVoid = ({ entries, content }: Parcel): boolean =>
  !!content.client_id && !!content.deleted_at && !entries.some(({ tried }) => tried);

export function parcelsOf(entries: OutboxEntry[]): Parcel[] {
  const things = new Map<string, OutboxEntry[]>();
  for (const entry of entries) {
    const name = nameOf(entry);
    things.set(name, [...(things.get(name) ?? []), entry]);
  }
  return [...things].map(([name, about]) => ({
    name,
    entries: about,
    ...ROLES[about[0]!.type](about),
  }));
}

/**
 * What can go now: a recipe waits for its new foods, a day for what was logged on it, and nothing waits
 * for what it doesn't need. A link to something that was deleted before the server knew it is dropped.
 */
export function readyParcels(all: Parcel[], isHeldUp: (parcel: Parcel) => boolean): Parcel[] {
  const coming = new Set(all.map(({ content }) => content.client_id as TempId));
  return all.flatMap((parcel) => {
    const waits = [...tempIdsIn(parcel.content)].some((id) => coming.has(id));
    if (waits || isHeldUp(parcel)) return [];
    return { ...parcel, content: remapTempIds(parcel.content, () => undefined) };
  });
}
