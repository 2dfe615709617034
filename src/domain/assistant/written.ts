/*
 * Builds the one-line confirmation of a logged entry, with its energy in the person's unit. The
 * day appears only if it isn't today, and the name is left out if it is just the QUICK_CALORIES
 * one.
 */
import { noonOf, shortDate } from '../dates';
import { QUICK_CALORIES } from '../entry';
import { Nutrition } from '../nutrition';
import type { DateKey } from '../records';
import { oneLine } from './arguments';

interface Written {
  kcal: number;
  /** The meal, or where else it stands. */
  place: string;
  name: string;
  date: DateKey;
  today: DateKey;
}

/** "Logged 1,200 kcal to Lunch: Rice" */
export function loggedLine({ kcal, place, name, date, today }: Written, energyUnit: string) {
  const { value, unit } = Nutrition.displayEnergy(kcal, energyUnit);
  const day = date === today ? '' : ` on ${shortDate(noonOf(date))}`;
  const what = name === QUICK_CALORIES ? '' : `: ${oneLine(name)}`;
  return `Logged ${value.toLocaleString()} ${unit} to ${oneLine(place)}${day}${what}`;
}
