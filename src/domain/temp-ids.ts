import { isTempId, type ServerId, type TempId } from './ids';

/** The server's ids of records that a browser created while it was offline. */
export type IdMap = { [tempId: number]: ServerId };

/** The fields that refer to other records. */
const LINKS = new Set([
  'id',
  'food_id',
  'food_server_id',
  'foodId',
  'meal_id',
  'meal_server_id',
  'source_meal_id',
]);

/**
 * Replaces all temporary ids in some data, at any depth. If `idOf` returns none, the reference is
 * removed.
 */
export function remapTempIds<Data>(data: Data, idOf: (id: TempId) => number | undefined): Data {
  if (Array.isArray(data)) return data.map((one) => remapTempIds(one, idOf)) as Data;
  if (typeof data !== 'object' || !data) return data;
  const mapped = Object.entries(data).map(([key, value]) => [
    key,
    isTempId(value) && LINKS.has(key) ? idOf(value) : remapTempIds(value, idOf),
  ]);
  return Object.fromEntries(mapped) as Data;
}

export function tempIdsIn(data: unknown): Set<TempId> {
  const found = new Set<TempId>();
  remapTempIds(data, (id) => void found.add(id));
  return found;
}

/** Replaces the temporary id in a path such as "/api/foods/-5/used". */
export const remapTempPath = (path: string, idOf: (id: TempId) => number): string =>
  path.replace(/\/(-\d+)(?=[/?]|$)/, (_, id) => `/${idOf(Number(id) as TempId)}`);
