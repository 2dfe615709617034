import { derived } from 'svelte/store';
import { locale, t } from '@/i18n';
import { conditionHolds } from './facts';
import type { Option } from './section';

/**
 * Begins a name with a capital letter. Within a sentence some languages write it in lower case,
 * such as Russian "английский".
 */
const asLabel = (name = '') => name.charAt(0).toLocaleUpperCase() + name.slice(1);

/**
 * Returns the options that a setting has now, in the person's language. Browsers know the names of
 * countries and languages. Countries come last, in alphabetical order.
 */
export const optionsOf = derived([t, locale], ([$t, $locale]) => {
  const nameOf = (type: 'region' | 'language', code: string) =>
    asLabel(new Intl.DisplayNames($locale, { type }).of(code));

  return (options: Readonly<Record<string, Option>>) => {
    const countries: { value: string; label: string; lang?: string }[] = [];
    const otherOptions: typeof countries = [];
    for (const [value, option] of Object.entries(options)) {
      if (typeof option === 'string') {
        otherOptions.push({ value, label: $t(option, undefined, option) });
      } else if ('region' in option) {
        countries.push({ value, label: nameOf('region', option.region) });
      } else if ('language' in option) {
        otherOptions.push({ value, label: nameOf('language', option.language) });
      } else if ('lang' in option) {
        otherOptions.push({ value, ...option });
      } else if (conditionHolds(option)) {
        otherOptions.push({ value, label: $t(option.label, undefined, option.label) });
      }
    }
    countries.sort((a, b) => a.label.localeCompare(b.label, $locale));
    return [...otherOptions, ...countries];
  };
});
