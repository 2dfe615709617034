import { defineConfig, mergeConfig } from 'vitest/config';
import { BaseSequencer, type TestSpecification } from 'vitest/node';
import page from './vite.config.ts';

const ALL = '{src,server,dev,tests,tools}/**/*.test.ts';
const RULES = 'src/domain/**/*.test.ts';

/** The longest tests. At the end each would run alone, and a fresh clone doesn't know yet how long they take. */
const LONGEST = ['sync-proof/proof.test.ts', 'offline/photos.test.ts'];
const isLong = ({ moduleId }: TestSpecification) => LONGEST.some((name) => moduleId.endsWith(name));

class LongestFirst extends BaseSequencer {
  override async sort(files: TestSpecification[]) {
    const sorted = await super.sort(files);
    return sorted.sort((one, other) => Number(isLong(other)) - Number(isLong(one)));
  }
}

export default mergeConfig(
  page,
  defineConfig({
    // Components under test mount in a browser-like page, not on a server.
    resolve: { conditions: ['browser'] },
    test: {
      projects: [
        // Rules have no state, so their tests don't need a process for each file.
        { extends: true, test: { name: 'rules', include: [RULES], isolate: false } },
        {
          extends: true,
          test: {
            name: 'modules',
            include: [ALL],
            exclude: [RULES],
            setupFiles: 'tests/support/patience.ts',
          },
        },
      ],
      sequence: { sequencer: LongestFirst },
      environment: 'node',
      restoreMocks: true,
      silent: 'passed-only',
      // The first test of a file waits for its imports, which take long on a busy machine.
      testTimeout: 60_000,
      hookTimeout: 60_000,
      expect: { poll: { timeout: 15_000 } },
      // Tests with real clocks may fail on a machine that stalls. The report shows which ones did.
      retry: process.env.CI ? 1 : 0,
    },
  }),
);
