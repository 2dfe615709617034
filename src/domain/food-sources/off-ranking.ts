import type { FoundFood } from './found-food';

export interface SearchEntry {
  food: FoundFood;
  /** How well the result fits the search, according to Open Food Facts. */
  score?: unknown;
}

/** Results whose score is at least this share of the best one are treated as equally good. */
const SEARCH_BAND_RATIO = 0.9;

export const hasKnownNutriscore = ({ nutriscore }: FoundFood) =>
  !!nutriscore && !['unknown', 'not-applicable'].includes(nutriscore);

/** Compares two results, so that more complete records come first. */
export const compareSearchQuality = (one: FoundFood, other: FoundFood, pictures: boolean) =>
  (pictures ? Number(!!other.imgUrl) - Number(!!one.imgUrl) : 0) ||
  (other.completeness ?? 0) - (one.completeness ?? 0) ||
  Number(hasKnownNutriscore(other)) - Number(hasKnownNutriscore(one));

/** Sorts the best matches first. Among equally good ones, more complete records come first. */
export function rankSearchResults(
  entries: readonly SearchEntry[] = [],
  { fromMirror = false } = {},
): FoundFood[] {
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
