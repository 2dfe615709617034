/*
 * Covers signing in through an OpenID provider: setting one up, linking it to an account, being
 * refused, being invited, and signing out on both sides. The tests prepare accounts and providers
 * through the server's interface, or once in its database, and then act as a person in the
 * browser. Two kinds of provider page occur: one that asks just for a name, handled by
 * sayWhoYouAre, and the certified one, which has its own login and consent pages. Linking comes
 * before anything that relies on the link, above all before passwords are turned off.
 */
import type { Page } from '@playwright/test';
import { KEYCLOAK_CLIENT } from '../dev/services/keycloak';
import { openDatabase } from '../server/database';
import { expect, test } from './journey';
import { certifiedProvider, CLIENT } from './support/certified-provider';

/**
 * Without exact, the name may be any part of the label in any case, so "Sign In" would also find
 * "Sign In With House Key".
 */
const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true });
const PASSWORD = 'Correct horse 1';

async function sayWhoYouAre(page: Page, name: string) {
  await page.getByLabel('Name').fill(name);
  await button(page, 'Continue').click();
}

test('a household can connect its Keycloak and then do without passwords', async ({
  open,
  server,
}) => {
  await server.anybody.post('/auth/register', { username: 'Root', password: PASSWORD });
  const { page } = await open('web', { account: 'Root' });
  await page.goto(`${server.url}/#/settings/authentication`);
  await button(page, '+ Add Provider').click();
  await button(page, 'Keycloak').click();
  // The Keycloak realm is served from the same origin as the food database, under a path of its
  // own.
  const issuer = `${new URL(server.services.openFoodFacts).origin}/keycloak/realms/home`;
  await page.getByLabel('Issuer URL').fill(issuer);
  await page.getByLabel('Client ID').fill(KEYCLOAK_CLIENT.client_id);
  await page.getByLabel('Client Secret').fill(KEYCLOAK_CLIENT.client_secret);
  await button(page, 'Create Provider').click();
  await button(page, 'Test Discovery: Keycloak').click();
  await expect(page.getByText(`issuer: ${issuer}`)).toBeVisible();

  const passwords = page.getByRole('switch', { name: 'Allow Password Login' });
  // Each change has to be confirmed. The first call is refused, because no administrator has
  // another way in yet; the second succeeds once the profile is linked.
  async function switchOff() {
    await passwords.click();
    await page.getByRole('alertdialog').getByRole('button', { name: 'OK' }).click();
  }
  await switchOff();
  await expect(page.getByText(/^No administrator would be able to sign in anymore/)).toBeVisible();
  // After the refusal the switch has to show what is still in force.
  await expect(passwords).toBeChecked();
  await page.goto(`${server.url}/#/profile`);
  await button(page, 'Link with Keycloak').click();
  await sayWhoYouAre(page, 'Robin');
  await expect(button(page, 'Unlink')).toBeVisible();
  await page.goto(`${server.url}/#/settings/authentication`);
  await switchOff();
  await expect(passwords).not.toBeChecked();
});

test('people with an account can sign in with a provider, and others can’t', async ({
  open,
  server,
}) => {
  const root = await server.signUp('Root');
  const cleo = { username: 'Cleo S', email: 'cleo@example.org', password: PASSWORD };
  await root.post('/auth/register', cleo);
  const items = [{ uuid: 'p', meal: 0, name: 'Porridge', nutrition: { calories: 300 } }];
  // The Swedish locale writes a date as year-month-day with dashes, in local time, which is the
  // form the diary uses.
  const days = [{ date: new Date().toLocaleDateString('sv'), items }];
  await server.fill({ days }, await server.signUp('Cleo S'));
  await fetch(`${server.url}/test/provider`, {
    method: 'POST',
    body: JSON.stringify({ auto_register_new_users: 0 }),
  });

  const { page } = await open('web');
  const signIn = button(page, 'Sign In With Kitchen Key');
  await signIn.click();
  // Nobody has an account for this name and new ones aren't registered, so the person stays on the
  // sign-in page, where the next attempt starts.
  await sayWhoYouAre(page, 'Dora');
  await expect(page.getByText(/^Nobody here uses this sign-in/)).toBeVisible();
  await signIn.click();
  // The account is called "Cleo S" and not "Cleo", so the username alone can't lead to it. The
  // porridge shows that the right diary was opened.
  await sayWhoYouAre(page, 'Cleo');
  await expect(page.getByText('Porridge')).toBeVisible();
});

test.describe('in German', () => {
  test.use({ locale: 'de-DE' });
  test('people read why their account elsewhere opens none here', async ({ open, server }) => {
    // An account with this username exists, but the name alone must not open it: the message sends
    // people to their profile to link the provider there.
    await server.signUp('Dora');
    await fetch(`${server.url}/test/provider`, { method: 'POST' });
    const { page } = await open('web');
    await button(page, 'Mit Kitchen Key anmelden').click();
    await sayWhoYouAre(page, 'Dora');
    await expect(page.getByText(/verknüpfe Kitchen Key in deinem Profil/)).toBeVisible();
  });
});

test('an invitation works without passwords: the person links a provider, and can sign in again', async ({
  open,
  server,
}) => {
  const root = await server.signUp('Root');
  const offered = await fetch(`${server.url}/test/provider`, {
    method: 'POST',
    body: JSON.stringify({ auto_link_verified_email: 0, auto_register_new_users: 0 }),
  });
  const { id } = await offered.json();
  const database = openDatabase(server.folder);
  // This adds a link for each account there is, so it has to run while the invited person has
  // none. It also comes before passwords are turned off, which is refused while no administrator
  // could sign in otherwise.
  database.exec(
    `INSERT INTO sign_in_links (provider, subject, account) SELECT ${id}, 'root', id FROM accounts`,
  );
  database.close();
  await root.put('/admin/oidc/password-login', { enabled: false });
  const { inviteUrl } = await root.post('/auth/invite', { role: 'user' });

  const { page } = await open('web');
  // Going to an address that differs only in its hash would not load the page anew; the blank page
  // in between makes sure that it does.
  await page.goto('about:blank');
  await page.goto(inviteUrl);
  await page.getByLabel('Username *').fill('Cleo');
  await page.getByLabel('Password *', { exact: true }).fill(PASSWORD);
  await page.getByLabel('Confirm password *').fill(PASSWORD);
  // The connection breaks for one request, and the button is clicked only once: the invitation has
  // to get through without a second click.
  server.faults.breakConnection('POST /api/auth/accept-invite', 1);
  await button(page, 'Create account').click();
  await expect(page.getByText('Password sign-in is turned off on this server.')).toBeVisible();
  await button(page, 'Link with Kitchen Key').click();
  await sayWhoYouAre(page, 'Cleo');
  await expect(button(page, 'Unlink')).toBeVisible();

  // Without its cookie the session is gone, so this sign-in works only if the link made above was
  // stored.
  await page.context().clearCookies();
  await page.reload();
  await button(page, 'Sign In With Kitchen Key').click();
  await sayWhoYouAre(page, 'Cleo');
  await expect(button(page, 'Unlink')).toBeVisible();
});

test('with a certified provider, whoever signs out here is signed out there, too', async ({
  open,
  server,
}) => {
  // Many pages follow each other.
  test.slow();
  const provider = await certifiedProvider();
  await server.anybody.post('/auth/register', { username: 'Root', password: PASSWORD });
  const root = await server.signUp('Root');
  const jana = { username: 'Jana', email: 'jana@example.org', password: PASSWORD };
  await root.post('/auth/register', jana);
  // The provider has to know where to send people back to. That address is taken from the answer
  // to this request, so the provider is started afterwards.
  const { redirect_uris } = await root.post('/admin/oidc/providers', {
    ...CLIENT,
    display_name: 'House Key',
    issuer_url: provider.url,
    redirect_uris: [`${server.url}/api/auth/oidc/callback/:providerId`],
    auto_register_new_users: 1,
  });
  await provider.start(redirect_uris[0]);

  const { page } = await open('web');
  async function signInThere() {
    await page.getByPlaceholder('Enter any login').fill('jana');
    await page.getByPlaceholder('and password').fill('any');
    await button(page, 'Sign-in').click();
    await button(page, 'Continue').click();
  }
  async function signOut() {
    await page.getByRole('button', { name: 'Open menu' }).click();
    await button(page, 'Sign Out').click();
  }
  const isSignedOut = () =>
    expect(page.getByRole('heading', { name: 'Sign-out Success' })).toBeVisible();
  // Signing in again has to bring up the login form; had the session there survived, the provider
  // would not ask. The page is left at that form, so signInThere can follow directly.
  async function signOutThere() {
    await signOut();
    await button(page, 'Yes, sign me out').click();
    await isSignedOut();
    await page.goto(server.url);
    await button(page, 'Sign In With House Key').click();
    await expect(page.getByPlaceholder('Enter any login')).toBeVisible();
  }
  await button(page, 'Sign In With House Key').click();
  await signInThere();
  // The provider knows the person, but the account isn't linked yet. They have to sign in with
  // their password first and make the link in their profile.
  await expect(page.getByText(/link House Key in your profile/)).toBeVisible();
  await page.getByLabel('Username').fill('Jana');
  await page.getByLabel('Password', { exact: true }).fill(PASSWORD);
  await button(page, 'Sign In').click();
  await expect(page.getByRole('heading', { name: 'Diary' })).toBeVisible();
  await page.goto(`${server.url}/#/profile`);
  // No login is asked for here, because the session at the provider from the first attempt still
  // exists.
  await button(page, 'Link with House Key').click();
  await expect(button(page, 'Unlink')).toBeVisible();
  await page.goto(server.url);
  await signOutThere();
  await signInThere();
  // After this second start, signing out must reach the success page directly, without the
  // question that signOutThere confirms.
  await provider.start(redirect_uris[0]);
  await signOut();
  await isSignedOut();
  await provider.close();
});
