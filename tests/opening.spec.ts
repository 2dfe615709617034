import { expect, test } from './journey';

test('the diary is the first thing to see', async ({ open }) => {
  const page = await open('web');
  await expect(page.getByRole('heading', { name: 'Diary' })).toBeVisible();
});
