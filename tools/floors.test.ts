/*
 * Runs the two ESLint rules of floors.js on short pieces of code, each placed at a path in the
 * repository. The path decides which room the code belongs to, and the files named in the imports
 * are never read. The last value of a row is the number of problems expected.
 */
import { fileURLToPath } from 'node:url';
import { Linter } from 'eslint';
import { expect, test } from 'vitest';
import { floors, paths } from './floors.js';

const at = (path: string) => fileURLToPath(new URL(`../${path}`, import.meta.url));

// `domain` stands below `db`, so its import of '@/db/meta' is one problem. `diary` and `foods`
// share a row and may not know each other, while `startup` and `routes` share the app's open first
// row and may.
test.each([
  ['src/domain/day.ts', "import '@/db/meta'", 1],
  ['src/domain/day.ts', "export { get } from '../app/session'", 1],
  ['src/data/sync/push.ts', "import('@/data/api')", 1],
  ['src/components/diary/Page.ts', "import '../foods/list'", 1],
  ['src/components/account/Page.svelte.ts', "import '../settings/section'", 1],
  ['src/components/settings/sections.ts', "import('../wellness/SourceList.svelte')", 0],
  ['src/app/session/index.ts', "import '../../routes'", 1],
  ['src/data/api/index.ts', "import '@/data/sync/push'; import './http'; import 'svelte'", 0],
  ['src/startup/steps.ts', "import '../routes'; import '@/components/diary/Page'", 0],
  ['src/db/meta.ts', "import '../../server/days'", 1],
  ['server/days.ts', "import '@/domain/day'; import './times'", 0],
  ['server/context.ts', "import '../tests/support/faults'", 1],
  ['server/main.ts', "import('../tests/support/faults')", 0],
])('%s: %s', (file, code, problems) => {
  const found = new Linter({ cwd: at('') }).verify(
    code,
    [{ files: ['**'], plugins: { house: { rules: { floors } } }, rules: { 'house/floors': 2 } }],
    at(file),
  );
  // Comparing rule names also catches code that can't be parsed, because such a message has no
  // rule.
  expect(found.map(({ ruleId }) => ruleId)).toEqual(Array(problems).fill('house/floors'));
});

// Quoted strings and templates are both checked, but inside `src/data/api` the rule doesn't look
// at all.
test.each([
  ['src/day/state.ts', "ask('/api/fasts')", 1],
  ['src/components/diary/Page.ts', 'ask(`/api/fasts/${id}`)', 1],
  ['src/components/diary/Page.ts', "import { ZvApi } from '@/data/api/fasts'", 0],
  ['src/data/api/fasts.ts', "ask('/api/fasts')", 0],
])('a path of the server in %s: %s', (file, code, problems) => {
  const found = new Linter({ cwd: at('') }).verify(
    code,
    [{ files: ['**'], plugins: { house: { rules: { paths } } }, rules: { 'house/paths': 2 } }],
    at(file),
  );
  expect(found.map(({ ruleId }) => ruleId)).toEqual(Array(problems).fill('house/paths'));
});
