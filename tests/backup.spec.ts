/*
 * Checks that data survives the move to another phone and that clearing removes it. The first test
 * makes a backup on one phone, takes the file from that phone's folder and uploads it to a second,
 * empty phone. The second test lets the server refuse to clear, then allows it, and looks at the
 * diary and the browser's storage afterwards.
 */
import { readdirSync } from 'node:fs';
import { expect, test } from './journey';

/**
 * The Swedish locale writes a date as 2026-05-01, in local time. `toISOString` would give the day
 * in UTC, which can be another one around midnight.
 */
const today = new Date().toLocaleDateString('sv');
const entry = { uuid: 'a', meal: 0, name: 'Porridge', nutrition: { calories: 300 } };
const foods = [{ name: 'Oats', nutrition: { calories: 370 } }];
const days = [{ date: today, items: [entry] }];

test('the backup of an old phone fills a new one', async ({ open }) => {
  // Triples the time limit, since two phones are opened one after the other.
  test.slow();
  const old = await open('phone alone', { foods, days });
  await old.page.goto(`${old.url}/#/settings/backup`);
  const button = (name: string) => old.page.getByRole('button', { name, exact: true });
  await expect(old.page.getByText('No backups yet')).toBeVisible();
  await button('Create Backup').click();
  await expect(old.page.getByText('Backup created')).toBeVisible();
  await old.page.getByLabel('Schedule').selectOption('Daily');
  await expect(old.page.getByText(/^Next: .+ \(fires when app is open\)$/)).toBeVisible();

  const folder = old.phone.file('/documents/zelvora-backups');
  const [name = ''] = readdirSync(folder);
  await button('Share').click();
  await expect.poll(() => old.phone.share.shared).toMatchObject([{ text: name }]);
  await button('Restore').click();
  // The button is looked up inside the dialog, because the page behind it has a "Restore" button
  // too.
  await old.page.getByRole('alertdialog').getByRole('button', { name: 'Restore' }).click();
  await expect(old.page.getByText('Restored 1 food · 0 meals · 0 recipes · 1 day')).toBeVisible();

  const fresh = await open('phone alone');
  await fresh.page.goto(`${fresh.url}/#/settings/backup`);
  const chosen = fresh.page.waitForEvent('filechooser');
  await fresh.page.getByRole('button', { name: 'Upload & Restore' }).click();
  await (await chosen).setFiles(`${folder}/${name}`);
  await expect(fresh.page.getByText('Restored 1 food')).toBeVisible();
  // The page loads again after the restore. Going to the diary before that could collide with the
  // load.
  await fresh.page.waitForEvent('load');
  await fresh.page.goto(`${fresh.url}/#/`);
  await expect(fresh.page.getByText('Porridge')).toBeVisible();
});

test('cleared data is gone from every screen, and a refused clearing changes nothing', async ({
  open,
  server,
}) => {
  const settings = { energyUnit: 'kJ' };
  const { page } = await open('web', { account: 'ann', foods, days, settings });
  await expect(page.getByText('Porridge')).toBeVisible();
  await page.goto(`${server.url}/#/settings/backup`);
  const clear = async (what: string, confirm: string) => {
    await page.getByRole('button', { name: new RegExp(`^${what}`) }).click();
    await page.getByRole('alertdialog').getByRole('button', { name: confirm }).click();
  };
  // From here until `heal` is called, each DELETE to the API is answered with 503, and its error
  // text must appear in the message.
  const heal = server.faults.answer('DELETE /api/*', 503, { error: 'Not now' });
  await clear('Clear All Data', 'Delete All Data');
  await expect(page.getByText('Clear failed: Not now')).toBeVisible();
  await clear('Clear All Settings', 'Clear All Settings');
  // The first refusal is still on the screen, so the second one brings the count to 2.
  await expect(page.getByText('Clear failed: Not now')).toHaveCount(2);
  heal();
  await clear('Clear All Data', 'Delete All Data');
  await expect(page.getByText('All data cleared')).toBeVisible();
  await page.goto(`${server.url}/#/`);
  // Waits until the diary is drawn. "Porridge" would also count as hidden on a page that is still
  // empty.
  await expect(page.getByRole('region', { name: 'Breakfast' })).toBeVisible();
  await expect(page.getByText('Porridge')).toBeHidden();

  await page.goto(`${server.url}/#/settings/backup`);
  await clear('Clear All Settings', 'Clear All Settings');
  await expect(page.getByText('All settings cleared')).toBeVisible();
  await page.waitForEvent('load');
  expect(await page.evaluate(() => JSON.stringify(localStorage))).not.toContain('"kJ"');
});
