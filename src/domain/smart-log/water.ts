import { drinkSize } from '../drink-sizes';
import { lookupOffUnit } from '../food-sources/off-units';
import type { WaterContainer } from '../records';
import { foldSearchText } from '../search';
import { isSameUnit } from '../units';
import type { ParsedItem } from './answer';

const USUAL = 250;

/** Returns the millilitres in a measure. A cup or a bottle is none, because people have their own. */
function measureSize(word: string, pint: number): number {
  if (/^(pint[ae]?s?|пинт[аыу]?)$/.test(word)) return pint;
  const { standard, factor } = lookupOffUnit(/^(oz|ounces?)$/.test(word) ? 'fl oz' : word) ?? {};
  return standard === 'ml' && !drinkSize(word) ? factor! : 0;
}

function containerSaid(containers: readonly WaterContainer[], name: string, unit: string) {
  const called = containers
    .map((container) => ({ container, own: foldSearchText(container.name).trim() }))
    .filter(({ own }) => own);
  const found =
    called.find(({ own }) => own === name || own === unit) ??
    called.find(({ own }) => isSameUnit(own, name) || isSameUnit(own, unit)) ??
    called.find(({ own }) => name.includes(own) || own.includes(name));
  return found?.container;
}

/**
 * Returns what was drunk in whole millilitres. Without a measure, the person's own containers are
 * tried first.
 */
export function waterSaid(
  { name, unit, quantity }: ParsedItem,
  containers: readonly WaterContainer[],
  pint = 568,
): { name: string; ml: number } {
  const [what, measure] = [name, unit ?? ''].map((text) => foldSearchText(text).trim()) as [
    string,
    string,
  ];
  // Somebody's own "Pint" may be a glass with 500 ml.
  const isOwn = containers.some(({ name }) => foldSearchText(name).trim() === (measure || what));
  const size = isOwn ? 0 : measureSize(measure, pint) || measureSize(what, pint);
  const measured = Math.round(quantity * size);
  if (measured) return { name: what, ml: measured };
  const own = containerSaid(containers, what, measure);
  if (own) return { name: own.name, ml: Math.round((own.volumeMl || USUAL) * quantity) };
  const usual = drinkSize(what) || drinkSize(measure) || USUAL;
  return { name: what, ml: Math.round(usual * quantity) };
}
