/*
 * Checks how `Answers` derives metric values and goals from typed texts, including the defaults
 * that `measureIn` puts back.
 */
import { expect, test } from 'vitest';
import { Answers } from './answers.svelte';

test('the suggested target weight follows the weight until somebody enters their own', () => {
  const answers = new Answers();
  answers.measureIn('metric');
  answers.weight = '80';
  expect(answers.goals).toMatchObject({ share: 100 });
  answers.target = '75,5';
  answers.weight = '82';
  expect(answers.person).toMatchObject({ weightKg: 82, targetKg: 75.5 });
  // A typed unit wins over the chosen system: 164 lb are 74.4 kg although kilograms are in effect.
  answers.weight = '164 lb';
  expect(answers.person.weightKg).toBe(74.4);

  answers.measureIn('imperial');
  answers.weight = '180';
  // `measureIn` has dropped the target of 75,5, so it follows the weight again.
  expect(answers.target).toBe('180');
  // The default of 5 feet 9 inches is 69 inches, or 175.26 cm.
  expect(answers.person.heightCm).toBe(175);
  expect(answers.person.weightKg).toBeCloseTo(81.6, 1);
});

test('impossible measurements count as not answered', () => {
  const answers = new Answers();
  answers.weight = '-3';
  answers.heightCm = '';
  expect(answers.person).toMatchObject({ weightKg: null, targetKg: null, heightCm: null });
  expect(answers.goals.waterMl).toBe(null);
});
