import { derived } from 'svelte/store';
import { locale, t } from '@/i18n';
import { holds } from './facts';
import type { Option } from './section';

/** A name as it stands alone: Russian writes "английский" small within a sentence. */
const asLabel = (name = '') => name.charAt(0).toLocaleUpperCase() + name.slice(1);

/**
 * What a setting offers now, in the language in effect. Browsers know how countries and languages are called
 * in each; the countries follow the rest in the order of these names.
 */
export const optionsOf = derived([t, locale], ([$t, $locale]) => {
  const nameOf = (type: 'region' | 'language', code: string) =>
    asLabel(new Intl.DisplayNames($locale, { type }).of(code));

  return (options: Readonly<Record<string, Option>>) => {
    const countries: { value: string; label: string }[] = [];
    const others: typeof countries = [];
    for (const [value, option] of Object.entries(options)) {
      if (typeof option === 'string') {
        others.push({ value, label: $t(option, undefined, option) });
      } else if ('region' in option) {
        countries.push({ value, label: nameOf('region', option.region) });
      } else if ('language' in option) {
        others.push({ value, label: nameOf('language', option.language) });
      } else if (holds(option)) {
        others.push({ value, label: $t(option.label, undefined, option.label) });
      }
    }
    countries.sort((a, b) => a.label.localeCompare(b.label, $locale));
    return [...others, ...countries];
  };
});
