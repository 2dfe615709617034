/*
 * These end-to-end tests restore a server from a backup in its list and then from an uploaded copy
 * of it, and also set the schedule and download a backup on a phone. The steps go through the
 * page, while a client for the same account checks the result on the server. The first test keeps
 * the downloaded bytes in memory, so they outlive the backup that is deleted from the server
 * halfway through.
 */
import { readFile } from 'node:fs/promises';
import type { Page } from '@playwright/test';
import { expect, test } from './journey';

const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true });
const confirm = (page: Page, name: string) =>
  page.getByRole('alertdialog').getByRole('button', { name, exact: true }).click();
const openBackups = (page: Page) => page.evaluate(() => void (location.hash = '#/settings/backup'));

test('an administrator can restore a server from its list of backups and from a file', async ({
  server,
  open,
}) => {
  const ada = await server.signUp('Ada');
  await ada.post('/foods', { name: 'Oats' });
  const { page } = await open('web', { account: 'Ada' });
  await openBackups(page);
  await expect(page.getByText('No backups yet')).toBeVisible();
  await button(page, 'Create Backup').click();
  await expect(page.getByText(/^zelvora-backup-.*\.zip$/)).toBeVisible();

  // The wait starts before the click, because a download that begins earlier than the wait would
  // be missed.
  const saving = page.waitForEvent('download');
  await page.getByRole('link', { name: 'Download' }).click();
  const backup = await readFile(await (await saving).path());
  const foods = async () => (await ada.get('/foods')).map(({ name }: { name: string }) => name);
  // Soup is added after the backup was made, so only a real restore can bring the list back to
  // Oats alone.
  await ada.post('/foods', { name: 'Soup' });
  await button(page, 'Restore').click();
  await confirm(page, 'Restore');
  await expect.poll(foods).toEqual(['Oats']);

  await ada.post('/foods', { name: 'Stew' });
  // The foods can be back before the page has finished its part, so the message must have come and
  // gone before the next dialogs are used.
  await expect(page.getByText('Restore complete')).toBeVisible();
  await expect(page.getByText('Restore complete')).toBeHidden();
  // With the list of backups empty, the second restore can only draw on the uploaded bytes.
  await button(page, 'Delete Backup').click();
  await confirm(page, 'Delete');
  await expect(page.getByText('No backups yet')).toBeVisible();
  const choosing = page.waitForEvent('filechooser');
  await button(page, 'Upload & Restore').click();
  const file = { name: 'sunday.zip', mimeType: 'application/zip', buffer: backup };
  await (await choosing).setFiles(file);
  await confirm(page, 'Restore');
  await expect.poll(foods).toEqual(['Oats']);
});

test('the schedule for backups shows what the server uses, and a phone can download a backup @chromium', async ({
  server,
  open,
}) => {
  const ada = await server.signUp('Ada');
  const app = await open('phone with server', { account: 'Ada' });
  const { page } = app;
  await openBackups(page);
  await page.getByLabel('Schedule').selectOption('Weekly');
  await expect(page.getByText(/^Next: /)).toBeVisible();
  const count = page.getByLabel('Keep Last');
  // 0 lies just below the range of 1 to 99. Leaving the field shows the message and puts back 7,
  // and the server must still have 7 as well.
  await count.fill('0');
  await count.blur();
  await expect(page.getByText('must be a number from 1 to 99')).toBeVisible();
  await expect(count).toHaveValue('7');
  const schedule = await ada.get('/full-backup/schedule');
  expect(schedule).toMatchObject({ schedule: 'weekly', time: '03:00', retention: 7 });

  await button(page, 'Create Backup').click();
  await button(page, 'Download').click();
  await expect(page.getByText('Saved to Downloads/zelvora-backup')).toBeVisible();
  // This test made one backup, so the first entry is the one that the phone has saved.
  const [{ filename }] = await ada.get('/full-backup');
  const saved = await readFile(app.phone.file(`shared/Download/${filename}`));
  const there = await ada.send('GET', `/full-backup/${filename}/download`);
  expect(saved.equals(Buffer.from(await there.arrayBuffer()))).toBe(true);
});
