import { get } from 'svelte/store';
import { settings } from '@/app/settings';
import { oneLine } from '@/domain/assistant/arguments';
import { noonOf } from '@/domain/dates';
import { QUICK_CALORIES } from '@/domain/entry';
import { Nutrition } from '@/domain/nutrition';
import type { DateKey } from '@/domain/records';
import { dateWords, named, translate } from '@/i18n';
import { numberText } from '@/i18n/digits';
import { todaysDate } from './today';

interface Logged {
  kcal: number;
  /** The name of the meal, or of the section in which it stands. */
  place: string;
  name: string;
  date: DateKey;
}

/** Returns a line such as "Logged 1,200 kcal to Lunch: Rice". */
export function loggedLine({ kcal, place, name, date }: Logged): string {
  const { value, unit } = Nutrition.displayEnergy(kcal, settings.energyUnit.get());
  const values = {
    energy: `${numberText(value)} ${get(named)('units', unit)}`,
    place: oneLine(place),
  };
  const day = get(dateWords)(noonOf(date), { month: 'short', day: 'numeric' });
  const line =
    date === todaysDate()
      ? translate('kivo.logged', values)
      : translate('kivo.logged_on', { ...values, date: day });
  return name === QUICK_CALORIES ? line : `${line}: ${oneLine(name)}`;
}
