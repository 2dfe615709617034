import { derived } from 'svelte/store';
import { settings } from '@/app/settings';
import { t } from '@/i18n';

/**
 * How a time of day is written: "24h", or with the words for both halves of the day, which are
 * "a. m./p. m." in Spanish.
 */
export const clock = derived([settings.timeFormat, t], ([$timeFormat, $t]) =>
  $timeFormat === '24h' ? $timeFormat : `${$t('ui.am')}/${$t('ui.pm')}`,
);
