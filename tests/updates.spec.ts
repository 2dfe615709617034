/*
 * Follows an update from the first check to the installation on a phone, and from a failed check
 * to the notice for administrators in a browser. The tests replace the answers of GitHub for a
 * while, and each replacement returns a function that lifts it. So the same screen first shows the
 * trouble and then the recovery, without being set up anew.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import { expect, test } from './journey';

test('a phone offers a newer release, and installs only the published package', async ({
  open,
  server,
}) => {
  const app = await open('phone alone', { settings: { notifGoalCelebrations: true } });
  const { page, phone } = app;
  const button = (name: string) => page.getByRole('button', { name, exact: true });
  await page.goto(`${app.url}/#/settings/updates`);
  // A 404 means that nothing has been published, and isn't shown as an error. The other test
  // answers with 503, which is.
  const publish = server.faults.answer('GET /github/*', 404, { message: 'Not Found' });
  await page.getByRole('switch', { name: 'Automatically Check for Updates' }).click();
  await expect(page.getByText('No release yet')).toBeVisible();
  publish();
  await button('Check Now').click();
  await expect(button('Download & Install')).toBeVisible();

  await page.goto(`${app.url}/#/`);
  await expect(page.getByText('v1.5.0 Is Available')).toBeVisible();
  // The notification comes some time after a return to the app, so leaving and returning is
  // repeated. The match allows just one notification, however many rounds it takes.
  await expect(async () => {
    app.pause();
    app.resume();
    expect(phone.notifications.shown).toMatchObject([{ title: 'Zelvora update available' }]);
  }).toPass();
  phone.notifications.tap(9999);
  await expect(page).toHaveURL(/settings\/updates$/);

  // The download itself succeeds with status 200, so only the comparison of its content can reject
  // it.
  const heal = server.faults.answer('GET /github/download/*', 200, 'Something else');
  await button('Download & Install').click();
  await expect(page.getByRole('alert')).toContainText("doesn't match the published file");
  heal();
  await button('Download & Install').click();
  await expect.poll(() => phone.fileOpener.opened).toEqual(['app-v1.5.0.apk']);

  const downloaded = phone.file('/files/updates/app-v1.5.0.apk');
  const content = readFileSync(downloaded);
  // Flips one bit of one byte. The size stays the same, so a check of the length alone wouldn't
  // notice.
  content[1000]! ^= 1;
  writeFileSync(downloaded, content);
  await button('Install').click();
  await expect(page.getByRole('alert')).toContainText("doesn't match the published file");
  // The damaged file is given up: the button offers to download again instead of installing.
  await expect(button('Download & Install')).toBeVisible();
  // Still the one opening from before. The changed package never reached the installer.
  expect(phone.fileOpener.opened).toHaveLength(1);

  await button('Skip This Version').click();
  await expect(button('Check Now')).toBeVisible();
});

test('administrators see a newer version of the server, and failed checks', async ({
  open,
  server,
}) => {
  const { page } = await open('web', { account: 'ann' });
  await page.goto(`${server.url}/#/settings/updates`);
  const heal = server.faults.answer('GET /github/*', 503, { message: 'Later' });
  await page.getByRole('button', { name: 'Check Now' }).click();
  await expect(page.getByRole('alert')).toContainText('Update check failed');
  // A failed check doesn't count as a check, so the time stays unset.
  await expect(page.getByText('Last Checked: Never')).toBeVisible();
  heal();
  const publish = server.faults.answer('GET /github/*', 404, { message: 'Not Found' });
  await page.getByRole('button', { name: 'Check Now' }).click();
  await expect(page.getByText('No release yet')).toBeVisible();
  publish();
  await page.getByRole('button', { name: 'Check Now' }).click();
  await expect(page.getByText('Server update v1.5.0 available')).toBeVisible();
  await expect(page.getByRole('link', { name: 'All changes' })).toHaveAttribute('rel', 'noopener');
  await page.goto(`${server.url}/#/`);
  await page.getByRole('button', { name: 'View', exact: true }).click();
  await expect(page).toHaveURL(/settings\/updates$/);
  await page.goto(`${server.url}/#/`);
  // Having followed the notice to the settings is enough to make it disappear from the home
  // screen.
  await expect(page.getByText('v1.5.0 Is Available')).toBeHidden();
});
