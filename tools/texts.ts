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
    const all = Object.entries(JSON.parse(readFileSync(file, 'utf8')) as object);
    const first = all.filter(([name]) => process.env.VITEST || NAMESPACES.includes(name));
    return `export default ${JSON.stringify(Object.fromEntries(first))}`;
  },
});
