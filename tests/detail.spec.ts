/*
 * Follows a food or saved meal from the list to its details, which appear in a dialog on narrow
 * windows and in a column called "Preview" on wide ones. The tests seed `yogurt`, open it from the
 * Foods screen and compare the numbers shown with those worked out from its portion. From there
 * they log it, rename it or delete it, and check that the diary or the column follows.
 */
import { localDateStr } from '@/domain/dates';
import { expect, test, ways } from './journey';

const yogurt = {
  name: 'Yogurt',
  brand: 'Nordhof',
  portion: 150,
  unit: 'g',
  nutrition: { calories: 145, fat: 7.5, sodium: 70, proteins: 13.5 },
};

for (const way of ways)
  test(`a tap shows a food’s details, from which it is logged today (${way})`, async ({ open }) => {
    // With this setting, choosing a meal logs the food at once, without asking for an amount.
    const settings = { diaryPromptQuantity: false };
    const { page } = await open(way, { foods: [yogurt], settings });
    // The diary is left on yesterday on purpose: "Today" in the message below then shows that
    // logging from the list doesn't depend on the day last looked at.
    await page.getByRole('button', { name: 'Previous Day' }).click();
    await page.getByRole('navigation', { name: 'Main navigation' }).getByText('Foods').click();
    await page.getByRole('button', { name: /^Yogurt/ }).click();
    const detail = page.getByRole('dialog', { name: 'Yogurt' });
    await expect(detail.getByRole('row', { name: /Sodium 70mg 3%/ })).toBeVisible();
    // 13.5 g shown as 27 % corresponds to a daily amount of 50 g.
    await expect(detail.getByRole('row', { name: /Protein 13.5g 27%/ })).toBeVisible();
    await detail.getByRole('button', { name: 'Add to diary' }).click();
    await page.getByRole('button', { name: 'Lunch' }).click();
    await expect(page.getByText('Added to Lunch: Today')).toBeVisible();
    await page.getByRole('navigation', { name: 'Main navigation' }).getByText('Diary').click();
    await page.getByRole('button', { name: 'Next Day' }).click();
    await expect(page.getByRole('region', { name: 'Lunch' })).toContainText('145');
  });

test('the details beside the list follow changes of the food, and close when it is deleted', async ({
  open,
}) => {
  // The second food keeps the list from being empty after the deletion, so the column has to ask
  // for another pick.
  const { page } = await open('web', { foods: [yogurt, { ...yogurt, name: 'Skyr' }] });
  await page.setViewportSize({ width: 1440, height: 900 });
  await page.getByRole('navigation', { name: 'Main navigation' }).getByText('Foods').click();
  await page.getByRole('button', { name: /^Yogurt/ }).click();
  const column = page.getByRole('complementary', { name: 'Preview' });
  await expect(column.getByRole('heading', { name: 'Yogurt' })).toBeVisible();
  await column.getByRole('button', { name: 'Edit food' }).click();
  await page.getByLabel('Name *').fill('Greek yogurt');
  await page.getByRole('button', { name: 'Save', exact: true }).click();
  await expect(column.getByRole('heading', { name: 'Greek yogurt' })).toBeVisible();
  await page.getByRole('button', { name: 'Actions for Greek yogurt' }).click();
  await page.getByRole('dialog').getByRole('button', { name: 'Delete' }).click();
  await page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click();
  await expect(column).toContainText('Pick a food from the list to preview.');
});

test('a saved meal’s details show its ingredients', async ({ open, server }) => {
  const items = [{ ...yogurt, quantity: 2 }];
  // The meal is sent without nutrition of its own, so its numbers have to come from the items: 2 ×
  // 145 = 290 kcal and 2 × 150 = 300 g.
  await server.anybody.post('/meals', { name: 'Breakfast Bowl', items, nutrition: {} });
  const { page } = await open('web', { days: [{ date: localDateStr(new Date()) }] });
  await page.getByRole('navigation', { name: 'Main navigation' }).getByText('Foods').click();
  await page.getByRole('tab', { name: 'Meals' }).click();
  await page.getByRole('button', { name: 'Show items in Breakfast Bowl' }).click();
  await expect(page.getByRole('dialog')).toContainText('2 × 150g');
  await expect(page.getByRole('dialog')).toContainText('290');

  await page.keyboard.press('Escape');
  await page.setViewportSize({ width: 1440, height: 900 });
  await page.getByRole('button', { name: /^Breakfast Bowl/ }).click();
  await expect(page.getByRole('complementary', { name: 'Preview' })).toContainText(
    /290 kcal.*Serving Size\s*300 g.*290/is,
  );
});
