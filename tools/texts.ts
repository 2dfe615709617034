import { readFileSync } from 'node:fs';
import type { Plugin } from 'vite';

const FIRST = 'virtual:first-texts/';

/**
 * The namespaces of texts that the diary needs when it opens. `names` has the words for meals and
 * units. Errors are among them, because something may fail before the other texts are there.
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
 * `virtual:first-texts/de` is the part of a catalog that the first screen needs. In every language
 * the rest follows later. Tests get all texts at once.
 */
export const texts = (): Plugin => ({
  name: 'zelvora:texts',
  resolveId: (id) => (id.startsWith(FIRST) ? `\0${id}` : undefined),
  load(id) {
    if (!id.startsWith(`\0${FIRST}`)) return;
    const file = new URL(`../src/i18n/${id.slice(FIRST.length + 1)}.json`, import.meta.url);
    const all = JSON.parse(readFileSync(file, 'utf8')) as Record<string, Record<string, unknown>>;
    if (process.env.VITEST) return `export default ${JSON.stringify(all)}`;
    // Each entry names its meal and unit, but only the card of activities needs their many names.
    delete all.names?.activities;
    const first = Object.entries(all).filter(([name]) => NAMESPACES.includes(name));
    return `export default ${JSON.stringify(Object.fromEntries(first))}`;
  },
});
