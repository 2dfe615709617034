import { PUSH_SERVICE_FIELDS } from '@/domain/push-services';
import type { Goals } from '@/domain/records';
import { isChosen, same } from './guesses';
import { getSetting } from './storage';
import { settingTable, type SettingKey } from './table';

/** Settings that hold an address, each with the secret that would be sent there. */
const ADDRESSES: Partial<Record<SettingKey, SettingKey>> = {
  aiBaseUrl: 'aiApiKey',
  mealieBaseUrl: 'mealieApiToken',
  panveloBaseUrl: 'panveloApiToken',
  ...Object.fromEntries(
    PUSH_SERVICE_FIELDS.flatMap((field) =>
      field.endsWith('Token') ? [[field.replace('Token', 'Url'), field]] : [],
    ),
  ),
};

/** Examples of the entries of lists that are empty by default. */
const RECORDS = [{}];
const NAMES = [''];
const LISTS: Partial<Record<SettingKey, readonly unknown[]>> = {
  bodyStatsOrder: NAMES,
  customNutriments: RECORDS,
  customUnits: RECORDS,
  fastingCustomPresets: RECORDS,
  goalTemplates: RECORDS,
  hiddenBodyStats: NAMES,
  nutrimentsOrder: NAMES,
  statsHiddenMetrics: NAMES,
  statsMetricOrder: NAMES,
  visibleNutriments: NAMES,
  wellnessMetrics: NAMES,
};

const kindOf = (value: unknown) =>
  value === null ? 'nothing' : Array.isArray(value) ? 'list' : typeof value;

function isLike(usual: unknown, value: unknown): boolean {
  if (kindOf(value) !== kindOf(usual)) return false;
  if (!Array.isArray(usual)) return true;
  const isOne = (one: unknown) =>
    usual.length ? kindOf(one) === kindOf(usual[0]) : kindOf(one) !== 'nothing';
  return (value as unknown[]).every(isOne);
}

function fits(key: SettingKey, value: unknown): boolean {
  const { fallback, kept, secret }: { fallback: unknown; kept: string; secret?: boolean } =
    settingTable[key];
  if (kept !== 'synced' || secret || key === 'guessed') return false;
  const usual = LISTS[key] ?? fallback;
  if (usual !== null && !(fallback === null && value === null) && !isLike(usual, value))
    return false;
  // Without meals there is no diary.
  if (key === 'mealNames' && !(value as string[]).length) return false;
  const lock = ADDRESSES[key];
  // A file could name an address of its author, who would then receive the key that is stored here.
  return !lock || !getSetting(lock) || value === getSetting(key);
}

/** Lists to which people add entries one by one. */
const COLLECTED = new Set<string>([
  'customNutriments',
  'customUnits',
  'fastingCustomPresets',
  'foodCategories',
  'goalTemplates',
  'waterContainers',
] satisfies SettingKey[]);

type ListEntry = { id?: unknown; abbr?: unknown; name?: unknown };
const nameOf = (one: unknown) => {
  const { id, abbr, name } = one as ListEntry;
  return id ?? abbr ?? name ?? one;
};

/** Their lists grow, and no meal goes: without its meal an entry would be hidden. */
export function joinedList(key: string, first: unknown, more: unknown): unknown {
  if (!Array.isArray(first) || !Array.isArray(more)) return first;
  if (key === 'mealNames') return [...first, ...more.slice(first.length)];
  if (!COLLECTED.has(key)) return first;
  const names = new Set(first.map(nameOf));
  return [...first, ...more.filter((one) => !names.has(nameOf(one)))];
}

/** Returns what the person has, also if it is a default that they are used to. */
const ownOf = (key: string) =>
  getSetting(key, isChosen(key) ? settingTable[key as SettingKey].fallback : null);

/** Joins the person's setting with one from elsewhere, which replaces only what nobody has chosen. */
export function joinedSetting(key: string, other: unknown): unknown {
  const own = ownOf(key);
  if (key !== 'goals')
    return isChosen(key) ? joinedList(key, own, other) : joinedList(key, other, own);
  const goals = { ...(own as Goals | null), ...(other as Goals) };
  return Object.fromEntries(
    Object.entries(goals).map(([id, goal]) => [
      id,
      isChosen(`goals.${id}`) ? (own as Goals | null)?.[id] : goal,
    ]),
  );
}

/**
 * Returns what a file changes in the person's settings. What they have chosen stays, and the file
 * fills in the rest. Settings of the device stay as they are, and no file may change the address to
 * which a stored key is sent.
 */
export const restorableSettings = (values: Record<string, unknown>): Record<string, unknown> =>
  Object.fromEntries(
    Object.entries(values)
      .filter(([key, value]) => Object.hasOwn(settingTable, key) && fits(key as SettingKey, value))
      .map(([key, value]) => [key, joinedSetting(key, value)] as const)
      .filter(([key, value]) => !same(value, ownOf(key))),
  );
