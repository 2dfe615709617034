import { fileURLToPath } from 'node:url';
import { Linter } from 'eslint';
import { expect, test } from 'vitest';
import { floors, paths } from './floors.js';

const at = (path: string) => fileURLToPath(new URL(`../src/${path}`, import.meta.url));

test.each([
  ['domain/day.ts', "import '@/db/meta'", 1],
  ['domain/day.ts', "export { get } from '../app/session'", 1],
  ['data/sync/push.ts', "import('@/data/api')", 1],
  ['components/diary/Page.ts', "import '../foods/list'", 1],
  ['components/account/Page.svelte.ts', "import '../settings/section'", 1],
  ['components/settings/sections.ts', "import('../wellness/Providers.svelte')", 0],
  ['app/session/index.ts', "import '../../routes'", 1],
  ['data/api/index.ts', "import '@/data/sync/push'; import './http'; import 'svelte'", 0],
  ['startup/steps.ts', "import '../routes'; import '@/components/diary/Page'", 0],
])('%s: %s', (file, code, problems) => {
  const found = new Linter({ cwd: at('') }).verify(
    code,
    [{ files: ['**'], plugins: { house: { rules: { floors } } }, rules: { 'house/floors': 2 } }],
    at(file),
  );
  expect(found.map(({ ruleId }) => ruleId)).toEqual(Array(problems).fill('house/floors'));
});

test.each([
  ['day/state.ts', "ask('/api/fasts')", 1],
  ['components/diary/Page.ts', 'ask(`/api/fasts/${id}`)', 1],
  ['components/diary/Page.ts', "import { ZvApi } from '@/data/api/fasts'", 0],
  ['data/api/fasts.ts', "ask('/api/fasts')", 0],
])('a path of the server in %s: %s', (file, code, problems) => {
  const found = new Linter({ cwd: at('') }).verify(
    code,
    [{ files: ['**'], plugins: { house: { rules: { paths } } }, rules: { 'house/paths': 2 } }],
    at(file),
  );
  expect(found.map(({ ruleId }) => ruleId)).toEqual(Array(problems).fill('house/paths'));
});
