import { searchOf } from '@/domain/catalogue-search';

interface Named {
  name: string;
  brand: string;
}

/**
 * Measures how many milliseconds a letter takes in each round, with the search and with a plain
 * pass.
 */
export function typeIn(items: readonly Named[], texts: readonly string[], rounds: number) {
  const names = items.map(({ name }) => name);
  const search = searchOf(items);
  // The letters of a round are measured together, because a browser's clock is too coarse for a
  // single one.
  function time(look: (text: string) => unknown) {
    const start = performance.now();
    texts.forEach(look);
    return (performance.now() - start) / texts.length;
  }
  return Array.from({ length: rounds }, () => ({
    // The screen first asks whether there is anything, and then for the rows.
    value: time((text) => [search(text, 0), search(text, 100, () => true)]),
    baseline: time((text) => names.filter((name) => name.includes(text))),
  }));
}
