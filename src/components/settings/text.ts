import { derived } from 'svelte/store';
import { t } from '@/i18n';

/** `$say(row.label)`: what a key stands for, and any other text as it is. */
export const say = derived(t, ($t) => (text: string) => $t(text, undefined, text));
