// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import { getSetting } from '@/app/settings';
import { STEPS } from './steps';
import { Wizard } from './wizard.svelte';

vi.hoisted(() =>
  Object.assign(window, { matchMedia: () => ({ matches: false, addEventListener() {} }) }),
);

test('reminders that are switched off again after going back stay off', async () => {
  const wizard = new Wizard();
  const choose = async (notifWaterReminders: boolean) => {
    wizard.step = STEPS.find(({ title }) => title === 'wizard.notifications.title')!;
    Object.assign(wizard.answers, { isNotified: true, notices: { notifWaterReminders } });
    await wizard.advance();
    return getSetting('notifWaterReminders');
  };
  expect([await choose(true), await choose(false)]).toEqual([true, false]);
});
