/*
 * Sets up linting: the recommended rules for JavaScript, TypeScript and Svelte, then the project's
 * own. Where several entries match a file, later ones win, so the own rules have to stay below the
 * recommended sets. The rules `floors` and `paths` come from `tools/floors.js` as the plugin
 * `house`, and are switched on only for some folders, without their tests.
 */
import js from '@eslint/js';
import svelte from 'eslint-plugin-svelte';
import globals from 'globals';
import ts from 'typescript-eslint';
import { floors, paths } from './tools/floors.js';
import svelteConfig from './svelte.config.js';

/**
 * An entry with nothing but `ignores` leaves these folders out altogether. Beside other keys, as
 * further down, it only narrows its own entry.
 */
export default ts.config(
  { ignores: ['dist/', 'release/', 'data/', 'android/', '.tmp/', 'test-results/'] },
  js.configs.recommended,
  ...ts.configs.recommended,
  ...svelte.configs.recommended,
  {
    languageOptions: { globals: { ...globals.browser, ...globals.node } },
    plugins: { house: { rules: { floors, paths } } },
    rules: {
      'no-undef': 'off',
      '@typescript-eslint/no-unused-vars': [
        'error',
        { argsIgnorePattern: '^_', varsIgnorePattern: '^_', caughtErrors: 'none' },
      ],
      'no-empty': ['error', { allowEmptyCatch: true }],
      'svelte/no-navigation-without-resolve': 'off',
      // These two escape their values. Nothing else may become markup in the page.
      'svelte/no-at-html-tags': 'off',
      'no-restricted-syntax': [
        'error',
        {
          selector:
            'SvelteMustacheTag[kind="raw"]:not([expression.callee.name=/^([$]markup|renderReleaseNotes)$/])',
          message: 'Only {@html $markup(…)} and {@html renderReleaseNotes(…)}.',
        },
      ],
    },
  },
  {
    files: ['**/*.svelte', '**/*.svelte.ts'],
    languageOptions: {
      parserOptions: { parser: ts.parser, extraFileExtensions: ['.svelte'], svelteConfig },
    },
  },
  {
    files: ['src/**', 'server/**'],
    ignores: ['**/*.test.ts'],
    rules: { 'house/floors': 'error' },
  },
  { files: ['src/**'], ignores: ['**/*.test.ts'], rules: { 'house/paths': 'error' } },
);
