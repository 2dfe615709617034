import { searchOf } from '@/domain/catalogue-search';

interface Named {
  name: string;
  brand: string;
}

/** Milliseconds for a letter: those of the search, and those of a plain pass, in each round. */
export function typeIn(items: readonly Named[], texts: readonly string[], rounds: number) {
  const names = items.map(({ name }) => name);
  const search = searchOf(items);
  // All letters of a round together: a browser's clock is too coarse for one.
  function time(look: (text: string) => unknown) {
    const start = performance.now();
    texts.forEach(look);
    return (performance.now() - start) / texts.length;
  }
  return Array.from({ length: rounds }, () => ({
    value: time((text) => search(text, 100)),
    baseline: time((text) => names.filter((name) => name.includes(text))),
  }));
}
