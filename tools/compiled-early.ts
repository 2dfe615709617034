import type { Plugin } from 'vite';

const HINT = '//# allFunctionsCalledOnLoad\n';

/**
 * Tells Chromium to compile the whole first script while it is still being fetched. Otherwise it compiles each
 * function when it is first called, and the first screen waits for that. Other browsers ignore the hint, which
 * has to be the first line.
 */
export const compiledEarly = (): Plugin => ({
  name: 'zelvora:compiled-early',
  apply: 'build',
  enforce: 'post',
  generateBundle: {
    order: 'post',
    handler(_, bundle) {
      for (const file of Object.values(bundle)) {
        if (file.type !== 'chunk' || !file.isEntry) continue;
        file.code = HINT + file.code;
        const map = bundle[`${file.fileName}.map`];
        if (map?.type !== 'asset') continue;
        const { mappings, ...rest } = JSON.parse(String(map.source));
        // All lines move down by one.
        map.source = JSON.stringify({ ...rest, mappings: `;${mappings}` });
      }
    },
  },
});
