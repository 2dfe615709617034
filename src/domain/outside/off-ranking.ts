import type { OutsideFood } from './outside-food';

export interface SearchEntry {
  food: OutsideFood;
  /** How well the service thinks that it fits. */
  score?: unknown;
}

/** Results whose score is at least this share of the best one are treated as equally good. */
const SEARCH_BAND_RATIO = 0.9;

export const hasKnownNutriscore = ({ nutriscore }: OutsideFood) =>
  !!nutriscore && !['unknown', 'not-applicable'].includes(nutriscore);

/** Sorts more complete records first. */
export const compareSearchQuality = (one: OutsideFood, other: OutsideFood, pictures: boolean) =>
  (pictures ? Number(!!other.imgUrl) - Number(!!one.imgUrl) : 0) ||
  (other.completeness ?? 0) - (one.completeness ?? 0) ||
  Number(hasKnownNutriscore(other)) - Number(hasKnownNutriscore(one));

/** The best matches first; among equally good ones, the more complete records first. */
export function rankSearchResults(
  entries: readonly SearchEntry[] = [],
  { fromMirror = false } = {},
): OutsideFood[] {
  const best = (list: readonly SearchEntry[], pictures: boolean) =>
    list.map(({ food }) => food).sort((one, other) => compareSearchQuality(one, other, pictures));
  if (!entries.every(({ score }) => Number.isFinite(score))) return best(entries, !fromMirror);

  const bands: SearchEntry[][] = [];
  const scoreOf = (entry?: SearchEntry) => entry?.score as number;
  for (const entry of [...entries].sort((one, other) => scoreOf(other) - scoreOf(one))) {
    const band = bands.at(-1);
    if (band && scoreOf(entry) >= SEARCH_BAND_RATIO * scoreOf(band[0])) band.push(entry);
    else bands.push([entry]);
  }
  return bands.flatMap((band) => best(band, true));
}
