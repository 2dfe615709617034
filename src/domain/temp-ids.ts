import { isTempId, type ServerId, type TempId } from './ids';

/** The server's ids of records that a browser created while it was offline. */
export type IdMap = { [tempId: number]: ServerId };

/** The fields that lead from one record to another. */
const LINKS = new Set([
  ...['id', 'food_id', 'food_server_id', 'foodId'],
  ...['meal_id', 'meal_server_id', 'source_meal_id'],
]);

/** Plain data with every temporary id in it, at any depth, as `idOf` has it; without one the link is gone. */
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

/** "/api/foods/-5/used" with the id that the server knows. */
export const remapTempPath = (path: string, idOf: (id: TempId) => number): string =>
  path.replace(/\/(-\d+)(?=[/?]|$)/, (_, id) => `/${idOf(Number(id) as TempId)}`);
