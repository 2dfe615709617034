/*
 * Checks the height and the birth date against `LIMITS` and words the refusal for the person.
 * Heights are compared in centimetres in both systems; only the range in the message is converted.
 */
import { get } from 'svelte/store';
import { ageOn, localDateStr } from '@/domain/dates';
import { isWithin, LIMITS } from '@/domain/first-goals';
import { translate } from '@/i18n';
import { quantity } from '@/i18n/quantity';
import { now } from '@/platform/clock';
import type { Answers } from './answers.svelte';

/** Why an answer can't be right. Null if it can, and empty if its field already says what is wrong. */
export type AnswerProblem = string | null;

const CM_PER_INCH = 2.54;
/**
 * Takes whole inches: 69 become 5′ 9″.
 */
const feet = (inches: number) => `${Math.floor(inches / 12)}′ ${inches % 12}″`;

export function refusedHeight({ person, system }: Answers): AnswerProblem {
  const { least, most } = LIMITS.heightCm;
  if (isWithin(person.heightCm, LIMITS.heightCm)) return null;
  // Rounds inwards, so that both heights named are themselves allowed. A least height of 100 cm
  // would be 39.4 inches and is given as 40, or 3′ 4″.
  const [from, to] =
    system === 'imperial'
      ? [feet(Math.ceil(least / CM_PER_INCH)), feet(Math.floor(most / CM_PER_INCH))]
      : [least, most].map((cm) => get(quantity)(cm, 'cm'));
  return translate('wizard.errors.height', { from: from!, to: to! });
}

export function refusedBirth({ birthDate, isBirthWrong }: Answers): AnswerProblem {
  if (isBirthWrong) return '';
  const age = ageOn(localDateStr(now()), birthDate);
  return isWithin(age, LIMITS.age)
    ? null
    : translate('wizard.errors.birth', { years: LIMITS.age.most });
}
