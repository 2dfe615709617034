import { isDateKey } from '../dates';

type Row = Record<string, unknown>;

const isRecord = (value: unknown): value is Row =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

const named = ({ name }: Row) => !!name;
const dated = ({ date }: Row) => isDateKey(date);

/** What a record needs to be stored, by the name of its list. */
const NEEDS = {
  foods: named,
  foodList: named,
  meals: named,
  recipes: named,
  diary: dated,
  activity: dated,
  fasts: ({ start_at }: Row) => !!start_at,
  wellness: (one: Row) => dated(one) && !!one.metric_type,
  workouts: (one: Row) => dated(one) && !!one.source && !!one.source_id,
};

/** Returns the records of an exported list that a database can store. */
export const storableRecords = (list: keyof typeof NEEDS, rows: unknown): Row[] =>
  Array.isArray(rows) ? rows.filter(isRecord).filter(NEEDS[list]) : [];
