import type { Page } from '@playwright/test';
import { localDateStr } from '@/domain/dates';
import { sample } from '../tools/sample';
import { expect, test } from './journey';

const button = (page: Page, name: string | RegExp) =>
  page.getByRole('button', { name, exact: typeof name === 'string' });

test('a button that disappears leaves the keyboard where it was', async ({ open, server }) => {
  const settings = { fastingEnabled: true, diaryShowActivity: true };
  const contents = sample(localDateStr(new Date()));
  const { page } = await open('web', { ...contents, settings, account: 'ada' });
  const show = (path: string) => page.evaluate((path) => (location.hash = `#${path}`), path);

  await button(page, 'Start').press('Enter');
  await expect(button(page, 'End Fast')).toBeFocused();

  await button(page, 'Log Water').press('Enter');
  await button(page, 'Custom').press('Enter');
  await page.keyboard.type('330');
  await page.keyboard.press('Enter');
  await expect(button(page, 'Custom')).toBeFocused();
  await button(page, /^Remove 250/)
    .first()
    .press('Enter');
  await expect(button(page, /^500 ml/)).toBeFocused();
  await page.keyboard.press('Escape');
  await expect(button(page, 'Log Water')).toBeFocused();

  await button(page, 'Add Activity').press('Enter');
  await button(page, 'Browse activity compendium').press('Enter');
  await button(page, /^Running 10/).press('Enter');
  await expect(button(page, 'All categories')).toBeFocused();

  await show('/profile');
  await button(page, 'Set Password').press('Enter');
  await expect(page.getByLabel('New password', { exact: true })).toBeFocused();

  await show('/settings/diary');
  await button(page, 'Remove meal').first().press('Enter');
  await expect(button(page, 'Move Lunch')).toBeFocused();

  await show('/settings/backup');
  server.faults.delay('POST /api/*', 400);
  await button(page, 'Create Backup').press('Enter');
  await expect(button(page, 'Working…')).toBeVisible();
  await expect(button(page, 'Create Backup')).toBeFocused();
});
