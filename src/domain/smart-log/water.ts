import type { WaterContainer } from '../records';
import { foldSearchText } from '../search';
import type { ParsedItem } from './answer';

/** Millilitres in one. */
const MEASURES: Record<string, number> = {
  ...{ ml: 1, milliliter: 1, millilitre: 1, cl: 10, centiliter: 10, centilitre: 10 },
  ...{ dl: 100, deciliter: 100, decilitre: 100, l: 1000, liter: 1000, litre: 1000 },
  ...{ oz: 29.5735, ounce: 29.5735, 'fl oz': 29.5735, 'fluid ounce': 29.5735 },
};
const WATER_WORD_ML: Record<string, number> = {
  ...{ glass: 240, cup: 240, mug: 350, can: 355, sip: 30, gulp: 60 },
  ...{ bottle: 500, 'water bottle': 500, 'small bottle': 330, 'large bottle': 750 },
  ...{ jug: 1000, pitcher: 1000 },
};
const USUAL = 250;

const sizeIn = (table: Record<string, number>, word: string) =>
  Object.hasOwn(table, word) ? table[word]! : 0;

function containerSaid(containers: readonly WaterContainer[], name: string, unit: string) {
  const called = containers
    .map((container) => ({ container, own: foldSearchText(container.name).trim() }))
    .filter(({ own }) => own);
  const found =
    called.find(({ own }) => own === name || own === unit) ??
    called.find(({ own }) => name.includes(own) || own.includes(name));
  return found?.container;
}

/** What was drunk, in whole millilitres. Who names no measure means a container of their own first. */
export function waterSaid(
  { name, unit, quantity }: ParsedItem,
  containers: readonly WaterContainer[],
): { name: string; ml: number } {
  const [what, measure] = [name, unit ?? ''].map((text) => foldSearchText(text).trim()) as [
    string,
    string,
  ];
  const measured = Math.round(quantity * sizeIn(MEASURES, measure.replace(/s$/, '')));
  if (measured) return { name: what, ml: measured };
  const own = containerSaid(containers, what, measure);
  if (own) return { name: own.name, ml: Math.round((own.volumeMl || USUAL) * quantity) };
  const size = sizeIn(WATER_WORD_ML, what) || sizeIn(WATER_WORD_ML, measure) || USUAL;
  return { name: what, ml: Math.round(size * quantity) };
}
