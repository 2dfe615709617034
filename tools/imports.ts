import type { Plugin } from 'vite';

/** The module through which each `import()` of the built page runs. */
const HELPER = '\0vite/preload-helper.js';

/**
 * Lets `importWhenHere` run each `import()`, and tells it the files that are needed. Vite would preload these in
 * each browser. In WebKit a screen would never open again after one lost answer, not even when the page is reloaded.
 */
export function imports(): Plugin {
  let isReplaced = false;
  return {
    name: 'zelvora:imports',
    apply: 'build',
    enforce: 'pre',
    config: () => ({
      build: {
        modulePreload: {
          polyfill: false,
          resolveDependencies: (file, needed, { hostType }) =>
            hostType === 'html' ? [] : [...new Set([file, ...needed])],
        },
      },
    }),
    load(id) {
      if (id !== HELPER) return;
      isReplaced = true;
      return `import { importWhenHere } from '@/platform/scripts';
        export { importWhenHere as __vitePreload };
        export const __vitePreloadThunk = (...what) => importWhenHere(...what).then((use) => use());`;
    },
    buildEnd(error) {
      if (!error && !isReplaced) this.error('Vite runs imports through another module now.');
    },
  };
}
