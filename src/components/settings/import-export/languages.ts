import { get } from 'svelte/store';
import { locale } from '@/i18n';

/**
 * Returns the languages that the person reads, because the files of their other programs are
 * written in them, too.
 */
export const spokenLanguages = () => [get(locale), ...navigator.languages];
