import { derived } from 'svelte/store';
import { locale } from './index';

/**
 * The languages with help pages of their own: `public/help/de/smart-log.html`. All others read the English
 * ones.
 */
export const HELP_LANGUAGES: readonly string[] = ['de', 'es', 'ru'];

export type HelpPage = 'adaptive-goal' | 'sign-in' | 'smart-log';

/** `$helpPage('sign-in')`: the address of a help page, in the language in effect where there is one. */
export const helpPage = derived(locale, ($locale) => (page: HelpPage) => {
  const folder = HELP_LANGUAGES.includes($locale) ? `${$locale}/` : '';
  return `./help/${folder}${page}.html`;
});
