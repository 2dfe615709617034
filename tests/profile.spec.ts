/*
 * Runs the parts of an account that a person manages: signing in by fingerprint, personal data and
 * password, a link to a provider, the profile on a phone without a server, and deletion. The pages
 * are driven through the browser, while separate sessions from `server.signUp` or `server.anybody`
 * change or check the same data from outside. Several tests depend on their order, since a
 * password set midway decides which sessions and which ways to sign in still work. The simulated
 * phone supplies the fingerprint prompts, which `touch` answers.
 */
import type { Page } from '@playwright/test';
import type { PhoneApp } from './apps';
import { expect, test } from './journey';
import { photo } from './photos';
import { expectAccessible } from './support/accessible';

const PASSWORD = 'Correct horse 1';

const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true });
const diary = (page: Page) => page.getByRole('heading', { name: 'Diary' });
const signInPage = (page: Page) => page.getByText('Sign in to your account');
const goTo = (page: Page, hash: string) =>
  page.evaluate((hash) => void (location.hash = hash), hash);

/**
 * Waits for the prompt before it touches the sensor, so the finger answers a question that is
 * really open. The default finger is the one that the test enrols.
 */
async function touch({ phone }: PhoneApp, finger = 'thumb') {
  await expect.poll(() => phone.biometrics.prompt?.androidTitle).toBe('Zelvora');
  phone.biometrics.touch(finger);
}

test('after signing out of a phone people can come back with their fingerprint', async ({
  open,
  server,
}) => {
  test.slow();
  await server.anybody.post('/auth/register', { username: 'Ada', password: PASSWORD });
  const app = await open('phone with server', { account: 'Ada' });
  const { page } = app;
  const byFinger = button(page, 'Sign In with Biometric');
  // Returns only when the page has loaded anew and offers the fingerprint. It therefore works only
  // while that way to sign in is turned on. The wait for the load starts before the click, because
  // the event could otherwise be missed.
  async function signOut() {
    await goTo(page, '#/profile');
    const started = page.waitForEvent('load');
    await button(page, 'Log Out').click();
    await started;
    await expect(byFinger).toBeVisible();
  }

  await goTo(page, '#/profile');
  const choice = page.getByRole('switch', { name: 'Sign In with Biometric' });
  // Without an enrolled finger the choice can't be made.
  await expect(choice).toBeDisabled();
  app.phone.biometrics.enrol('thumb');
  // The finger was enrolled outside the app, so the app gets a chance to notice it when it comes
  // back to the front.
  app.resume();
  await choice.click();
  await expect.poll(() => app.phone.biometrics.prompt).toBeDefined();
  // A cancelled prompt must leave the switch off, or the app would offer a way to sign in that was
  // never confirmed.
  app.phone.biometrics.cancel();
  await expect(page.getByText('Biometric verification was canceled or failed.')).toBeVisible();
  await expect(choice).not.toBeChecked();
  await choice.click();
  await touch(app);
  await expect(choice).toBeChecked();

  await signOut();
  // A failure for lack of a connection must not throw away the saved sign-in. The same button has
  // to work again once the phone is online.
  await app.goOffline();
  await byFinger.click();
  await touch(app);
  await expect(page.getByText('Could not reach server')).toBeVisible();
  await app.goOnline();
  await byFinger.click();
  await touch(app);
  await expect(diary(page)).toBeVisible();

  await signOut();
  // A session on another device, which the new password has to end.
  const laptop = await server.signUp('Ada');
  const changed = { current_password: PASSWORD, new_password: `${PASSWORD}!` };
  // Changes the password from outside while the phone is signed out, so the sign-in that the phone
  // has saved becomes invalid.
  await laptop.put('/auth/password', changed);
  await byFinger.click();
  await touch(app);
  await expect(page.getByText('Your saved sign-in expired.')).toBeVisible();
  // An expired sign-in takes its button with it, and only the password is left as a way in.
  await expect(byFinger).toBeHidden();
  await page.getByLabel('Username').fill('Ada');
  await page.getByLabel('Password', { exact: true }).fill(changed.new_password);
  await button(page, 'Sign In').click();
  await expect(diary(page)).toBeVisible();
  // After signing in with the new password the fingerprint is offered again, without turning on
  // the switch a second time.
  await signOut();
  await byFinger.click();
  await touch(app);
  await expect(diary(page)).toBeVisible();
});

test('a profile is saved with its photo, and only a good password is accepted', async ({
  open,
  server,
}) => {
  // These are answers to the first questions.
  const settings = { dob: '1989-01-02', gender: 'male' };
  const { page } = await open('web', { account: 'ada', settings });
  await goTo(page, '#/profile');
  // The stored 1989-01-02 is shown with the month first.
  await expect(page.getByLabel('Birthday')).toHaveValue('01/02/1989');
  await expect(page.getByLabel('Gender')).toHaveValue('Male');
  await page.getByLabel('Full Name').fill('Ada King');
  await page.getByLabel('Email address').fill('ada@example.org');
  // Means 10 December, and has to reach the server as 1990-12-10. If day and month were swapped,
  // it would be 1990-10-12.
  await page.getByLabel('Birthday').fill('12/10/1990');
  await page.getByLabel('Gender').selectOption('Female');
  await page.locator('input[type=file]').setInputFiles({
    name: 'me.jpg',
    mimeType: 'image/jpeg',
    buffer: await photo('teal'),
  });
  // The photo gets its address on the server before the profile is saved, so the choice of a file
  // is enough to upload it.
  await expect(page.locator('img.avatar')).toHaveAttribute('src', /\/uploads\//);
  await button(page, 'Save').click();
  await expect(page.getByText('Profile saved')).toBeVisible();

  await button(page, 'Set Password').click();
  await page.getByLabel('New password', { exact: true }).fill('porridge');
  await expect(page.getByText('Weak', { exact: true })).toBeVisible();
  await page.getByLabel('Confirm New Password').fill('porridge!');
  await expect(page.getByText('Passwords do not match')).toBeVisible();
  // Checks the form while it shows its error, a state that a check of the fresh page would miss.
  await expectAccessible(page);
  // Now both fields agree, so the refusal that follows can only be about the password itself,
  // which has no uppercase letter.
  await page.getByLabel('Confirm New Password').fill('porridge');
  await button(page, 'Set Password').click();
  await expect(page.getByText('Password must include an uppercase letter')).toBeVisible();
  await page.getByLabel('New password', { exact: true }).fill(PASSWORD);
  await page.getByLabel('Confirm New Password').fill(PASSWORD);
  await button(page, 'Set Password').click();
  // The label changes from 'Set' to 'Change' once the account has a password.
  await expect(button(page, 'Change Password')).toBeVisible();

  await page.reload();
  await expect(page.getByLabel('Full Name')).toHaveValue('Ada King');
  await expect(page.getByLabel('Birthday')).toHaveValue('12/10/1990');
  const ada = await server.signUp('ada');
  // The birthday is read from the settings and the other fields from the user. The settings may
  // arrive later, so they are polled.
  await expect.poll(() => ada.get('/settings')).toMatchObject({ dob: '1990-12-10' });
  const { user } = await ada.get('/auth/me');
  expect(user).toMatchObject({ email: 'ada@example.org', gender: 'Female', has_password: true });
  // An address in the profile doesn't prove that the file exists, so the file itself is fetched.
  const photographed = async () => (await fetch(server.url + user.avatar_url)).status;
  await expect.poll(photographed).toBe(200);
});

test('an account can be linked with one at a provider, and unlinked', async ({ open, server }) => {
  // This account gets no password, which makes the link to the provider its only way in later on.
  await server.signUp('Ada');
  await fetch(`${server.url}/test/provider`, { method: 'POST' });
  const { page } = await open('web', { account: 'Ada' });
  await goTo(page, '#/profile');
  await button(page, 'Link with Kitchen Key').click();
  await page.getByLabel('Name').fill('Ada');
  await button(page, 'Continue').click();
  await expect(page.getByText('Linked', { exact: true })).toBeVisible();

  const letGo = async () => {
    await button(page, 'Unlink').click();
    const question = page.getByRole('alertdialog');
    // A question that has just appeared ignores taps for a moment, because they may be meant for what
    // was there before.
    await page.waitForTimeout(500);
    await question.getByRole('button', { name: 'Unlink' }).click();
  };
  // The first attempt must be refused, because unlinking would lock the person out.
  await letGo();
  await expect(page.getByText('This is the only way you can sign in.')).toBeVisible();
  // Sets a password from another session. No current password is sent, since the account has none
  // yet.
  await (await server.signUp('Ada')).put('/auth/password', { new_password: PASSWORD });
  // The new password has ended this session.
  await page.reload();
  await expect(signInPage(page)).toBeVisible();
  // Signing in this way shows that the refused attempt left the link in place.
  await button(page, 'Sign In With Kitchen Key').click();
  await page.getByLabel('Name').fill('Ada');
  await button(page, 'Continue').click();
  await expect(page.getByText('last sign-in')).toBeVisible();
  // Now the password remains as a way in, so the same steps succeed.
  await letGo();
  await expect(button(page, 'Link with Kitchen Key')).toBeVisible();
});

test('on a phone without a server the profile is in the settings', async ({ open }) => {
  const { page } = await open('phone alone', { settings: { gender: 'male' } });
  await goTo(page, '#/settings');
  await page.getByRole('button', { name: 'My Profile' }).click();
  await expect(page.getByLabel('Gender')).toHaveValue('Male');
  await expect(button(page, 'Log Out')).toBeHidden();
  await page.getByLabel('Nickname').fill('Kim');
  await button(page, 'Save').click();
  // On a wide window the settings show the profile beside the button that carries the nickname.
  // Clicking that button closes the profile again.
  await page.setViewportSize({ width: 1280, height: 900 });
  await goTo(page, '#/settings');
  // Matches only the start of the name, because the button may hold more text than the nickname.
  const hero = page.getByRole('main').getByRole('button', { name: /^Kim/ });
  await expect(page.getByLabel('Nickname')).toHaveValue('Kim');
  await hero.click();
  await expect(page.getByLabel('Nickname')).toBeHidden();
  await page.reload();
  await expect(hero).toBeVisible();
});

for (const way of ['web', 'phone with server'] as const)
  test(`a deleted account leaves nothing behind, not even unsent changes (${way})`, async ({
    open,
    server,
  }) => {
    // A unit other than the default makes it visible later whether settings of the deleted account
    // survived.
    const { page } = await open(way, { account: 'Ada', settings: { energyUnit: 'kJ' } });
    // Requests for the diary and for syncing fail, so the entry made next stays unsent on the
    // device.
    const heal = server.faults.answer('* /api/(diary|sync)*', 503, {});
    await button(page, 'Quick calories for Lunch').click();
    await page.getByRole('dialog').getByLabel('Energy').fill('500');
    await page.getByRole('dialog').getByRole('button', { name: 'Add', exact: true }).click();
    // Accepts 500 to 509, so a small shift from rounding between units doesn't matter.
    await expect(page.getByText(/50\d kJ/).first()).toBeVisible();
    await goTo(page, '#/profile');
    await button(page, 'Delete My Account').click();
    // A question that has just appeared ignores taps for a moment, because they may be meant for what
    // was there before.
    await page.waitForTimeout(500);
    await button(page, 'Delete Account').click();
    await expect(page.getByText('Account deleted')).toBeVisible();
    // From now on an unsent entry could get through, so a leftover would show up on the server.
    heal();
    await page.reload();
    await expect(diary(page)).toBeVisible();
    await expect(page.getByText('kcal').first()).toBeVisible();
    // Stops before the rest of the unit, so the entry would be found in kJ as well as in kcal.
    await expect(page.getByText(/50\d k/)).toBeHidden();
    // Requests that were still under way would have arrived by now.
    await page.waitForTimeout(1500);
    expect(await server.anybody.get('/diary')).toEqual([]);
  });
