import { readFileSync } from 'node:fs';
import type { Plugin } from 'vite';

const FIRST = 'virtual:first-texts/';

/**
 * The namespaces that the diary speaks when it opens; `names` has the words for meals and units, and
 * something may fail before the other texts are there.
 */
const NAMESPACES = [
  'nav',
  'routes',
  'common',
  'shell',
  'ui',
  'errors',
  'names',
  'sync',
  'diary',
  'diary_deep',
  'fasting',
];

/**
 * `virtual:first-texts/de`: of a catalog, what the first screen needs. All else follows it, in each language
 * alike. Tests ask for any text at once.
 */
export const texts = (): Plugin => ({
  name: 'zelvora:texts',
  resolveId: (id) => (id.startsWith(FIRST) ? `\0${id}` : undefined),
  load(id) {
    if (!id.startsWith(`\0${FIRST}`)) return;
    const file = new URL(`../src/i18n/${id.slice(FIRST.length + 1)}.json`, import.meta.url);
    const all = JSON.parse(readFileSync(file, 'utf8')) as Record<string, Record<string, unknown>>;
    if (process.env.VITEST) return `export default ${JSON.stringify(all)}`;
    // Meals and units stand in each entry; the many activities only in their own card.
    delete all.names?.activities;
    const first = Object.entries(all).filter(([name]) => NAMESPACES.includes(name));
    return `export default ${JSON.stringify(Object.fromEntries(first))}`;
  },
});
