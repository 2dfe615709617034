import { prepare, run } from './prepare.mjs';

prepare();
const { findChromium } = await import('./chromium.mjs');
const CHROMIUM = findChromium();
run('svelte-check', ['--tsconfig', './tsconfig.json', '--fail-on-warnings']);
run('eslint', ['--max-warnings', '0', '.']);
run('prettier', ['--check', '--log-level', 'warn', '.']);
run('vitest', ['run']);
run('vite', ['build', '--logLevel', 'warn']);
run('playwright', ['test'], { CHROMIUM });
