import { derived } from 'svelte/store';
import { locale } from './index';

/**
 * The languages into which the help pages are translated, such as `public/help/de/smart-log.html`.
 * All others get the English pages.
 */
export const HELP_LANGUAGES: readonly string[] = ['de', 'es', 'ru'];

export type HelpPage = 'adaptive-goal' | 'sign-in' | 'smart-log';

/**
 * `$helpPage('sign-in')` returns the address of a help page, in the language in effect if it is
 * translated.
 */
export const helpPage = derived(locale, ($locale) => (page: HelpPage) => {
  const folder = HELP_LANGUAGES.includes($locale) ? `${$locale}/` : '';
  return `./help/${folder}${page}.html`;
});
