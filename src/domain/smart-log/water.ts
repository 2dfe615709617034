import { drinkSize } from '../drink-sizes';
import type { WaterContainer } from '../records';
import { foldSearchText } from '../search';
import { isSameUnit } from '../units';
import type { ParsedItem } from './answer';

/** The millilitres in one of each measure. */
const MEASURES: Record<string, number> = {
  ml: 1,
  milliliter: 1,
  millilitre: 1,
  cl: 10,
  centiliter: 10,
  centilitre: 10,
  dl: 100,
  deciliter: 100,
  decilitre: 100,
  l: 1000,
  liter: 1000,
  litre: 1000,
  oz: 29.5735,
  ounce: 29.5735,
  'fl oz': 29.5735,
  'fluid ounce': 29.5735,
};
const USUAL = 250;

function measureSize(word: string, pint: number): number {
  const one = word.replace(/s$/, '');
  if (one === 'pint') return pint;
  return Object.hasOwn(MEASURES, one) ? MEASURES[one]! : 0;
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
  const measured = Math.round(quantity * (measureSize(measure, pint) || measureSize(what, pint)));
  if (measured) return { name: what, ml: measured };
  const own = containerSaid(containers, what, measure);
  if (own) return { name: own.name, ml: Math.round((own.volumeMl || USUAL) * quantity) };
  const size = drinkSize(what) || drinkSize(measure) || USUAL;
  return { name: what, ml: Math.round(size * quantity) };
}
