/*
 * Runs firstGoals on one base person with a few answers changed, then checks feetToCm and
 * energyUnitOf.
 */
import { expect, test } from 'vitest';
import { energyUnitOf, feetToCm, firstGoals, type NewUser } from './first-goals';

const today = '2027-01-01';
/**
 * Born on 1997-01-01, he turns 30 exactly on the fixed day, so a birthday one day later makes him
 * 29.
 */
const man: NewUser = {
  gender: 'male',
  birthDate: today.replace('2027', '1997'),
  heightCm: 180,
  weightKg: 80,
  targetKg: 75,
  activity: 'moderate',
};

// At 80 kg, a target from 79.2 to 80.8 kg keeps the share at 100. Water goes in steps of 50 ml: 75
// × 35 + 350 = 2975 is 59.5 steps, rounded to 60, so 3000.
test.each<[string, Partial<NewUser>, object]>([
  ['wants to lose', {}, { expenditure: 2761, share: 80, energy: 2209, waterMl: 3300 }],
  ['stays within a hundredth', { targetKg: 80.5 }, { share: 100, energy: 2761 }],
  ['wants to gain', { targetKg: 81 }, { share: 120, energy: 3313 }],
  ['has a birthday tomorrow', { birthDate: '1997-01-02' }, { expenditure: 2769 }],
  ['gives no date of birth', { birthDate: '' }, { expenditure: 2761 }],
  // Counts as fifteen years old.
  ['is a child', { birthDate: '2020-05-01' }, { expenditure: 2876 }],
  ['drinks 59.5 steps', { weightKg: 75, activity: 'light' }, { waterMl: 3000 }],
  ['gives no weight', { weightKg: null }, { expenditure: 2607, energy: 2607, waterMl: null }],
])('somebody who %s', (_, said, goals) =>
  expect(firstGoals({ ...man, ...said }, today)).toMatchObject(goals),
);

test('pounds, feet and inches are understood', () => {
  expect(feetToCm(5, 9)).toBe(175);
  expect(['en-AU', 'en-nz-x', 'en-GB', ''].map(energyUnitOf)).toEqual(['kJ', 'kJ', 'kcal', 'kcal']);
});
