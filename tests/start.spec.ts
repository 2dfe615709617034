import { expect, test } from './journey';

test('a browser that refuses its database says what helps, and may be asked again', async ({
  server,
  page,
}) => {
  await page.addInitScript(() => {
    const open = IDBFactory.prototype.open;
    IDBFactory.prototype.open = function (name, version) {
      if (name !== 'zelvora' || sessionStorage.getItem('freed'))
        return open.call(this, name, version);
      sessionStorage.setItem('freed', '1');
      throw new Error('The disk is full.');
    };
  });
  await page.goto(server.url);
  await expect(page.getByRole('alert')).toContainText('Could not open the local database.');
  await page.getByRole('button', { name: 'Retry' }).click();
  await expect(page.getByRole('heading', { name: 'Diary' })).toBeVisible();
});
