import { isTempId, type TempId } from '@/domain/ids';
import { mergeDay } from '@/domain/merge-day';
import { remapTempIds, tempIdsIn } from '@/domain/temp-ids';
import { foodToWire, mealToWire } from '@/domain/wire';
import {
  nameOf,
  type CatalogEntry,
  type DayEntry,
  type OutboxEntry,
  type RequestEntry,
  type SettingEntry,
  type Table,
} from './entries';
import { isLostSecret } from './outbox';

/** All waiting changes of one record, joined into one. */
export interface Parcel {
  /** The name of the record. */
  name: string;
  table: Table | 'diary' | 'settings' | 'requests';
  entries: OutboxEntry[];
  /** The record as it stands in the sync's request, or the body of its own request. */
  content: Record<string, unknown>;
}

/** Earlier versions stored foods and meals in the form in which screens have them. */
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
  const updated_at = last.made;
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
  const { date, server_id = null, made } = entries.at(-1)!;
  const change = entries.map(({ day }) => day).reduce(mergeDay);
  return {
    client_id: null,
    server_id,
    date,
    ...change,
    notes: change.notes === null ? '' : change.notes,
    updated_at: made,
    deleted_at: null,
  };
}

const settingOf = (entries: SettingEntry[]) => {
  const { key, made } = entries.at(-1)!;
  return { key, updated_at: made };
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

/**
 * Whether nothing is left to send: a record was created and deleted before it was ever sent, or a key
 * was lost with its page.
 */
export const isVoid = ({ entries, content }: Parcel): boolean =>
  entries.every(isLostSecret) ||
  (!!content.client_id && !!content.deleted_at && !entries.some(({ tried }) => tried));

export function parcelsOf(entries: OutboxEntry[]): Parcel[] {
  const things = new Map<string, OutboxEntry[]>();
  for (const entry of entries) {
    const name = nameOf(entry);
    things.set(name, [...(things.get(name) ?? []), entry]);
  }
  return [...things].map(([name, about]) => {
    return { name, entries: about, ...ROLES[about[0]!.type](about) };
  });
}

/**
 * Returns what can be sent now. A recipe waits for its new foods and a day for the foods logged on
 * it. References to records that were deleted before they were ever sent are removed.
 */
export function readyParcels(all: Parcel[], isHeldUp: (parcel: Parcel) => boolean): Parcel[] {
  const coming = new Set(all.map(({ content }) => content.client_id as TempId));
  return all.flatMap((parcel) => {
    const waits = [...tempIdsIn(parcel.content)].some((id) => coming.has(id));
    if (waits || isHeldUp(parcel)) return [];
    return { ...parcel, content: remapTempIds(parcel.content, () => undefined) };
  });
}
