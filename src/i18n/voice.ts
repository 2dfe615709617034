import { get } from 'svelte/store';
import type { Voice } from '@/domain/text-key';
import { numberText, writtenOut } from './digits';
import { named, translate } from '.';

/** The words and numbers of notifications, as this device writes them. */
export const deviceVoice: Voice = {
  say: (key, values) => translate(key, writtenOut(values)),
  nameOf: (...name) => get(named)(...name),
  number: (value) => numberText(value, 2),
};
