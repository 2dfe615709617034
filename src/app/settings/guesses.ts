import { addDays, localDateStr } from '@/domain/dates';
import type { DateKey } from '@/domain/records';
import { now } from '@/platform/clock';
import { getSetting, setSetting } from './storage';

/*
 * For new people the app stores a language and units by itself. An import may replace these, but not
 * what somebody has chosen.
 */

interface Guesses {
  on: DateKey;
  values: Record<string, unknown>;
}

const KEY = 'guessed';
/** After so many days people have got used to a guess, so it counts as their choice. */
const NEW = 7;

const today = () => localDateStr(now());
const readGuesses = () => getSetting(KEY) as Guesses | null;

/** Stores these values for somebody who has none yet. */
export function guessSettings(values: Record<string, unknown>): void {
  const open = Object.entries(values).filter(([key]) => getSetting(key) === null);
  if (!open.length) return;
  for (const [key, value] of open) setSetting(key, value);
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

/** Confirms a guess that somebody has just replaced. They may go back to it, and then mean it. */
export function noteChoice(key: string, value: unknown): void {
  // Nothing else is guessed than texts.
  const guess = typeof value === 'string' ? readGuesses()?.values[key] : undefined;
  if (guess !== undefined && guess !== value) confirmSettings([key]);
}

/** Whether the person has chosen this setting, or has lived with it for a while. */
export function isChosen(key: string): boolean {
  const own = getSetting(key);
  if (own === null) return false;
  const guesses = readGuesses();
  const isNew = !!guesses && guesses.on > addDays(today(), -NEW);
  return !(isNew && guesses.values[key] === own);
}
