import { addDays, localDateStr } from '@/domain/dates';
import type { DateKey, Goals } from '@/domain/records';
import { now } from '@/platform/clock';
import { getSetting, setSetting } from './storage';
import { settingTable, type SettingKey } from './table';

/*
 * For new people the app stores a language, units and computed goals by itself. An import may replace
 * these, but not what somebody has chosen.
 */

interface Guesses {
  on: DateKey;
  /** By setting. Each goal is a guess of its own, such as `goals.calories`. */
  values: Record<string, unknown>;
}

const KEY = 'guessed';
/** After so many days people have got used to a guess or a default, so it counts as their choice. */
const NEW = 7;

const today = () => localDateStr(now());
const readGuesses = () => getSetting(KEY) as Guesses | null;
export const same = (a: unknown, b: unknown) => a === b || JSON.stringify(a) === JSON.stringify(b);

/** Whether somebody has used the app for only some days. At first they have no time zone yet. */
function isNew(): boolean {
  const guesses = readGuesses();
  return guesses ? guesses.on > addDays(today(), -NEW) : !getSetting('timezone');
}

const readGoals = () => getSetting('goals') as Goals | null;
const goalIn = (key: string) => (key.startsWith('goals.') ? key.slice('goals.'.length) : null);

function read(key: string): unknown {
  const goal = goalIn(key);
  return goal ? (readGoals()?.[goal] ?? null) : getSetting(key);
}

function write(key: string, value: unknown): void {
  const goal = goalIn(key);
  if (goal) setSetting('goals', { ...readGoals(), [goal]: value });
  else setSetting(key, value);
}

/** Whether the person has set this, and not the app by itself. */
export function isSet(key: string): boolean {
  if (key === 'goals') return Object.keys(readGoals() ?? {}).some((id) => isSet(`goals.${id}`));
  const own = read(key);
  return own !== null && !(isNew() && same(readGuesses()?.values[key], own));
}

/** Stores these values, except where the person has set one already. */
export function guessSettings(values: Record<string, unknown>): void {
  const open = Object.entries(values).filter(([key]) => !isSet(key));
  if (!open.length) return;
  for (const [key, value] of open) write(key, value);
  setSetting(KEY, {
    on: today(),
    values: { ...readGuesses()?.values, ...Object.fromEntries(open) },
  });
}

/** Call this when somebody has chosen these settings, because their choice may equal the guess. */
export function confirmSettings(keys: string[]): void {
  const guesses = readGuesses();
  if (!guesses) return;
  const left = Object.entries(guesses.values).filter(([key]) => !keys.includes(key));
  setSetting(KEY, { ...guesses, values: Object.fromEntries(left) });
}

/** Confirms the guesses that somebody has just replaced. They may go back to one, and then mean it. */
export function noteChoice(key: string): void {
  const replaced = Object.entries(readGuesses()?.values ?? {})
    .filter(([guessed, guess]) => guessed.split('.')[0] === key && !same(read(guessed), guess))
    .map(([guessed]) => guessed);
  if (replaced.length) confirmSettings(replaced);
}

/** Settings that say how a calorie goal is meant. They belong to the goal that somebody has chosen. */
const MEANT: readonly string[] = ['calorieGoalMode', 'calorieGoalFactor'] satisfies SettingKey[];
const hasDefault = (key: string) =>
  key === 'goals.calories' || !!settingTable[key as SettingKey]?.store;

/**
 * Whether the person has chosen this setting, or has lived with it for a while, also if it is the
 * default.
 */
export function isChosen(key: string): boolean {
  if (read(key) !== null) return isSet(key);
  if (!hasDefault(key)) return false;
  return !isNew() || (MEANT.includes(key) && ['goals.calories', MEANT[0]!].some(isSet));
}
