import { activityData } from './activity-data';
import { foldSearchText } from './search';

/** An activity of the built-in catalogue. */
export interface CatalogueActivity {
  /** Its English name, which no other activity has. */
  id: string;
  category: string;
  name: string;
  /** How many times the energy of resting it takes. */
  met: number;
}
export interface ActivityGroup {
  category: string;
  icon: string;
  items: CatalogueActivity[];
}

/** In the order in which they are offered. */
const icons: Record<string, string> = {
  Running: 'directions_run',
  Bicycling: 'directions_bike',
  Walking: 'directions_walk',
  Water: 'pool',
  Winter: 'ac_unit',
  Sports: 'sports_soccer',
  Conditioning: 'fitness_center',
  Dancing: 'nightlife',
  Home: 'home',
  Occupation: 'work',
};

const catalogue = Object.entries(activityData).flatMap(([category, activities]) =>
  activities.map(([name, met]): CatalogueActivity => ({ id: name, category, name, met })),
);

export const groupActivitiesByCategory = (): ActivityGroup[] =>
  Object.entries(icons).map(([category, icon]) => ({
    category,
    icon,
    items: catalogue.filter((activity) => activity.category === category),
  }));

/**
 * Finds activities: first those whose names begin with the text, then those that contain it, then
 * those of a matching category. English words are found in every language, and `nameOf` returns the
 * names in the person's language.
 */
export function searchActivities(
  text: string,
  nameOf: (english: string) => string = (english) => english,
): CatalogueActivity[] {
  const wanted = foldSearchText(text).trim();
  if (!wanted) return [];
  const tiers: CatalogueActivity[][] = [[], [], []];
  for (const activity of catalogue) {
    const wordsOf = (name: string) => [name, nameOf(name)].map(foldSearchText);
    const names = wordsOf(activity.name);
    const tier = names.some((name) => name.startsWith(wanted))
      ? 0
      : names.some((name) => name.includes(wanted))
        ? 1
        : wordsOf(activity.category).some((name) => name.includes(wanted))
          ? 2
          : -1;
    tiers[tier]?.push(activity);
  }
  return tiers.flat();
}

interface Effort {
  met: unknown;
  weightKg: unknown;
  durationMin: unknown;
}

/** Returns the energy that an activity burns in whole kcal, or null if something isn't known. */
export function kcalFromMet({ met, weightKg, durationMin }: Effort): number | null {
  const values = [met, weightKg, durationMin].map(Number);
  if (!values.every((value) => Number.isFinite(value) && value > 0)) return null;
  const [times, kilograms, minutes] = values as [number, number, number];
  return Math.round((times * kilograms * minutes) / 60);
}
