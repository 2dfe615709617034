// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import { getSetting, restorableSettings, setSetting } from '@/app/settings';
import { bulkSet } from '@/data/account';
import type { Answers } from './answers.svelte';
import { WIZARD_STEPS } from './steps';
import { Wizard } from './wizard.svelte';

// jsdom has no `matchMedia` of its own. `vi.hoisted` runs this before the imports, so the stub is
// there when the app's modules are evaluated.
vi.hoisted(() =>
  Object.assign(window, { matchMedia: () => ({ matches: false, addEventListener() {} }) }),
);

// Each row names the answer, the step, what is put into the answers, and whether `advance()`
// accepts it.
test.each<[string, string, Partial<Answers>, boolean]>([
  ['a height in metres', 'height', { heightCm: '1.80' }, false],
  ['a height in centimetres', 'height', { heightCm: '180' }, true],
  ['no height', 'height', { heightCm: '' }, false],
  ['a weight in grams', 'weight', { weight: '70000' }, false],
  ['a target weight below 0', 'target', { target: '-70' }, false],
  ['a person of 121', 'dob', { birthDate: '1899-01-01' }, false],
  ['what is no date', 'dob', { birthDate: '', isBirthWrong: true }, false],
])('%s is asked again: %s', async (_, step, answer, isTaken) => {
  const wizard = new Wizard();
  wizard.answers.measureIn('metric');
  wizard.step = WIZARD_STEPS.find(({ title }) => title === `wizard.${step}.title`)!;
  // Read before `advance()`, because `place` is derived from the current step and changes with it.
  const { place } = wizard;
  Object.assign(wizard.answers, answer);
  await wizard.advance();
  expect(wizard.place === place + 1).toBe(isTaken);
  // A refusal may be an empty string, which holds the person on the step without an error text. So
  // `isBirthWrong` counts as a sign too.
  expect(!!wizard.error || !!wizard.answers.isBirthWrong).toBe(!isTaken);
});

test('reminders that are switched off after going back stay off', async () => {
  const wizard = new Wizard();
  const choose = async (notifWaterReminders: boolean) => {
    // Goes back to the step in the same wizard, because the former values that `#keepNow` puts
    // back are remembered per instance. The second time the reminder is filtered out of the
    // answer, so its former value, false, is stored.
    wizard.step = WIZARD_STEPS.find(({ title }) => title === 'wizard.notifications.title')!;
    Object.assign(wizard.answers, { isNotified: true, notices: { notifWaterReminders } });
    await wizard.advance();
    return getSetting('notifWaterReminders');
  };
  expect([await choose(true), await choose(false)]).toEqual([true, false]);
});

test.each([
  [['restore', 'answer'], 1900],
  [['answer', 'restore'], 1900],
  [['answer', 'type', 'restore'], 2500],
  [['type', 'answer', 'restore'], 2500],
])('who does this keeps their own goals: %j', async (deeds, kcal) => {
  localStorage.clear();
  // Goals and water get the same number, so that one expected value serves for both.
  const setGoals = (calories: number) => ({
    goals: { calories: { max: calories } },
    waterGoalMl: calories,
  });
  const all: Record<string, () => unknown> = {
    restore: () => bulkSet(restorableSettings(setGoals(1900))),
    type: () => Object.entries(setGoals(2500)).forEach(([key, value]) => setSetting(key, value)),
    answer() {
      const wizard = new Wizard();
      wizard.answers.measureIn('metric');
      // On the last step `advance()` finishes the wizard, which stores the computed goals as
      // guesses. An import may replace guesses (1900), but neither guesses nor an import replace
      // what was typed (2500).
      wizard.step = WIZARD_STEPS.at(-1)!;
      return wizard.advance();
    },
  };
  for (const deed of deeds) await all[deed]!();
  expect([getSetting('goals'), getSetting('waterGoalMl')]).toMatchObject([
    { calories: { max: kcal } },
    kcal,
  ]);
});
