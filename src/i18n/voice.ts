import { get } from 'svelte/store';
import type { Voice } from '@/domain/text-key';
import { numberText, writtenOut } from './digits.svelte';
import { named, translate } from '.';

/** How this device speaks to its person outside of the app. */
export const deviceVoice: Voice = {
  say: (key, values) => translate(key, writtenOut(values)),
  nameOf: (kind, value) => get(named)(kind, value),
  number: (value) => numberText(value, 2),
};
