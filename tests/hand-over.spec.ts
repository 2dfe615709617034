import { expect, test } from './journey';

const PASSWORD = 'Correct horse 1';

test('who began without a server moves to one with all they have', async ({ server, open }) => {
  await server.anybody.post('/auth/register', { username: 'Ada', password: PASSWORD });
  const laptop = await server.signUp('Ada');
  await laptop.post('/foods', { name: 'Bread' });
  const app = await open('phone alone', {
    foods: [{ name: 'Oats', nutrition: {} }],
    days: [{ date: '2026-03-05', notes: 'slept well' }],
    settings: { appearance: 'dark', setupComplete: true },
  });
  const { page } = app;
  const button = (name: string | RegExp) => page.getByRole('button', { name });
  await page.evaluate(() => void (location.hash = '#/settings/serverConnection'));

  async function signIn() {
    await page.getByLabel('Server URL').fill(` ${server.url}/ `);
    await page.getByLabel('Username').fill('Ada');
    await page.getByLabel('Password', { exact: true }).fill(PASSWORD);
    await button('Connect to Server').click();
  }
  await signIn();
  const dialog = page.getByRole('dialog');
  await expect(dialog).toContainText('1 food');
  await expect(dialog).toContainText('1 diary day');
  // Neither the phone's button nor a tap beside it leads out.
  await app.pressBack();
  await page.mouse.click(5, 5);
  await expect(dialog).toBeVisible();
  await button('Cancel').click();
  await expect(dialog).toBeHidden();
  await expect(page.getByText('All data stored on this device only')).toBeVisible();
  expect(await laptop.get('/foods')).toHaveLength(1);

  await signIn();
  const heal = server.faults.refuseTable('foods', 'The pantry is closed.');
  await button(/^Upload Phone to Server/).click();
  await expect(dialog).toContainText('The pantry is closed.');
  heal();
  await button('Continue').click();
  await expect(page.getByText('Connected', { exact: true })).toBeVisible();
  await expect(page.locator('html')).toHaveAttribute('data-theme', 'dark');

  await expect.poll(() => app.query('SELECT name FROM foods').length).toBe(2);
  await page.evaluate(() => void (location.hash = '#/foods'));
  await expect(page.getByText('Oats')).toBeVisible();
  await expect(page.getByText('Bread')).toBeVisible();
  await expect.poll(async () => (await laptop.get('/foods')).length).toBe(2);
  expect(await laptop.get('/diary/2026-03-05')).toMatchObject({ notes: 'slept well' });
});

test('who leaves their server keeps their food and how they have set the phone up', async ({
  open,
  server,
}) => {
  const app = await open('phone with server', {
    account: 'ada',
    settings: { energyUnit: 'kJ', mealNames: ['Frühstück', 'Mittag'], setupComplete: true },
  });
  const { page } = app;
  const button = (name: string) =>
    page.getByRole('main').getByRole('button', { name, exact: true });
  await expect(page.getByText('Frühstück')).toBeVisible();
  await page.evaluate(() => void (location.hash = '#/settings/serverConnection'));
  // The first sync of a new phone takes its time.
  await button('Sync now').click({ timeout: 30_000 });
  await app.goOffline();
  await expect(page.getByText('Server unavailable', { exact: true })).toBeVisible();
  await button('Retry').click();
  await app.goOnline();
  await expect(page.getByText('Connected', { exact: true })).toBeVisible();

  await expect(button('Sync now')).toBeEnabled();
  const heard = server.faults.requests.length;
  await button('Disconnect & Use Locally').click();
  await expect(page.getByText('All data stored on this device only')).toBeVisible();
  await page.evaluate(() => void (location.hash = '#/'));
  await expect(page.getByText('Frühstück')).toBeVisible();
  await expect(page.getByText('kJ').first()).toBeVisible();
  const told = server.faults.requests.slice(heard).filter(({ method }) => method !== 'GET');
  expect(told).toEqual([]);
});
