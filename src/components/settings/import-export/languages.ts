import { get } from 'svelte/store';
import { locale } from '@/i18n';

/** The languages that the person reads. The files of their other programs are written in them, too. */
export const spokenLanguages = () => [get(locale), ...navigator.languages];
