import { readFileSync } from 'node:fs';
import type { Plugin } from 'vite';

const EARLY = 'virtual:early-texts';
const ALL = new URL('../src/i18n/en.json', import.meta.url);

/**
 * The English texts that the first screens may need. Those of the settings are more than half of all, and
 * come with the first screen that is opened after them. Tests ask for any text at once.
 */
export const texts = (): Plugin => ({
  name: 'zelvora:texts',
  resolveId: (id) => (id === EARLY ? `\0${EARLY}` : undefined),
  load(id) {
    if (id !== `\0${EARLY}`) return;
    const all = Object.entries(JSON.parse(readFileSync(ALL, 'utf8')) as object);
    const early = all.filter(([name]) => process.env.VITEST || !name.startsWith('settings'));
    return `export default ${JSON.stringify(Object.fromEntries(early))}`;
  },
});
