/*
 * Takes food and diary data into the app and out again, and checks that nothing is doubled or lost
 * on the way. The first test runs in each way of running the app: it pastes foods as JSON, exports
 * a backup, and restores that same backup over the data it came from. The second imports a CSV
 * file into a diary that already has an entry for today. `choose` hands text to the app as a file,
 * so no files are needed on disk.
 */
import { readFileSync } from 'node:fs';
import type { Page } from '@playwright/test';
import type { PhoneApp } from './apps';
import { expect, test, ways } from './journey';

const today = new Date().toLocaleDateString('sv');
const entry = { uuid: 'a', meal: 0, name: 'Porridge', nutrition: { calories: 300 } };
/**
 * The barcode is text here and the number 12 in the pasted rows; the two must still count as the
 * same.
 */
const foods = [{ name: 'Oats', barcode: '12', nutrition: { calories: 370 } }];
const days = [{ date: today, items: [entry] }];
const PATH = '#/settings/importExport';

async function choose(page: Page, button: string, name: string, text: string) {
  // The wait starts before the click and is awaited after it, or the event could pass unnoticed.
  const chooser = page.waitForEvent('filechooser');
  await page.getByRole('button', { name: button }).click();
  await (await chooser).setFiles({ name, mimeType: 'text/plain', buffer: Buffer.from(text) });
}

for (const way of ways)
  test(`foods can be imported from a language model’s answer, and exported as one file (${way}) @chromium`, async ({
    open,
  }) => {
    test.slow();
    const app = await open(way, {
      account: way === 'phone alone' ? undefined : 'ann',
      foods,
      days,
    });
    const { page } = app;
    // Replaces only the hash of the current address, which works for the web and for the phones
    // alike.
    await page.goto(new URL('#/foods', page.url()).href);
    await expect(page.getByText('Oats', { exact: true })).toBeVisible();
    await page.goto(new URL(PATH, page.url()).href);
    await page.getByRole('button', { name: /^Bulk Import Foods/ }).click();
    const sheet = page.getByRole('dialog', { name: 'Bulk Import Foods' });
    // The first row is new, the second has the barcode of the stored oats, and the third has
    // calories that are text with a unit.
    const rows = [
      { name: 'Rye bread', calories: 240 },
      { name: 'Rolled oats', barcode: 12, calories: 370 },
      { name: 'Pizza 12"', calories: '250 kcal' },
    ];
    await sheet.getByRole('textbox', { name: 'JSON' }).fill(JSON.stringify(rows));
    await expect(sheet.getByText('Row 3: Missing or invalid calories')).toBeVisible();
    await expect(sheet.getByText('1 duplicate barcode', { exact: true })).toBeVisible();
    // One row could be imported, but the invalid third row blocks them all. Without it, one row is
    // imported and the duplicate is skipped.
    await expect(sheet.getByRole('button', { name: 'Import 1' })).toBeDisabled();
    await sheet.getByRole('textbox', { name: 'JSON' }).fill(JSON.stringify(rows.slice(0, 2)));
    await sheet.getByRole('button', { name: 'Import 1' }).click();
    await expect(page.getByText('Imported 1 food (1 duplicate barcode skipped)')).toBeVisible();
    await expect(sheet).toBeHidden();

    // Only a browser downloads the file. A phone writes it to its shared folder, where the test
    // looks for it by name.
    const download = way === 'web' ? page.waitForEvent('download') : undefined;
    await page.getByRole('button', { name: /^Export JSON Backup/ }).click();
    await expect(page.getByText('Backup exported')).toBeVisible();
    // The name carries the day in UTC, unlike `today`, which is the local day.
    const name = `zelvora-backup-${new Date().toISOString().slice(0, 10)}.json`;
    const file = download
      ? await (await download).path()
      : (app as PhoneApp).phone.file(`/shared/Download/${name}`);
    const exported = readFileSync(file, 'utf8');
    // Two foods are the oats and the imported rye bread; the diary has its one day.
    expect(JSON.parse(exported)._manifest.counts).toMatchObject({ foods: 2, diary: 1 });

    await choose(page, 'Import JSON Backup', name, exported);
    await expect(page.getByText('Backup restored, reloading...')).toBeVisible();
    await page.waitForEvent('load');
    await page.goto(new URL('#/foods', page.url()).href);
    // The backup holds what the app already has, so a count of 2 would mean that restoring added
    // to the foods instead of replacing them.
    await expect(page.getByText('Rye bread')).toHaveCount(1);
    await expect(page.getByText('Oats', { exact: true })).toHaveCount(1);
  });

test('years from another tracker are imported into the diary, and existing days stay', async ({
  open,
  server,
}) => {
  const { page } = await open('web', { account: 'ann', days });
  await page.goto(`${server.url}/${PATH}`);
  // The header is row 1, so the cake is row 4. Its month 31 doesn't exist and it is skipped, which
  // leaves two items on two days. "Brunch" is a label that the app can't assign to a meal by
  // itself.
  const file = `Date,Meal,Name,Calories\n${today},Brunch,Eggs,150\n2026-03-05,Lunch,Soup,200\n31/31/2026,Lunch,Cake,400`;
  await choose(page, 'Choose File', 'days.csv', file);
  await page.getByRole('button', { name: 'Preview', exact: true }).click();
  await expect(page.getByText('Unmapped Meal Labels')).toBeVisible();
  await expect(page.getByText(`Row 4: Skipped: can't read Date "31/31/2026".`)).toBeVisible();
  await expect(page.getByText('Range: March 5, 2026 →')).toBeVisible();
  await expect(page.getByText('1 day(s) already have entries')).toBeVisible();
  await page.getByRole('radio', { name: /^Merge/ }).check();
  // The browser sends the request again by itself, and the person reads what the first one did.
  server.faults.breakConnection('POST /api/nutrition-import/commit', 1);
  await page.getByRole('button', { name: 'Import 2 Items' }).click();
  await expect(page.getByText('Imported 2 day(s), 2 items merged')).toBeVisible();
  await expect(page.getByRole('button', { name: 'Choose File' })).toBeVisible();
  await page.goto(`${server.url}/#/`);
  await expect(page.getByText('Eggs')).toBeVisible();
  // Merging keeps the entry that was there beside the imported one.
  await expect(page.getByText('Porridge')).toBeVisible();
});
