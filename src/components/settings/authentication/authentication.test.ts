// @vitest-environment jsdom
import { mount, unmount } from 'svelte';
import { get } from 'svelte/store';
import { beforeEach, expect, test, vi } from 'vitest';
import { confirmRequest, toasts } from '@/app/notices';
import type { OidcProvider } from '@/data/api/sign-in-providers';
import { AuthenticationPanel } from './panel.svelte';
import { detectPreset } from './presets';
import ProviderRow from './ProviderRow.svelte';

/**
 * The provider is inactive, and the password test relies on that: with this list alone, passwords
 * can't be turned off.
 */
const keycloak: OidcProvider = {
  id: 3,
  display_name: '',
  issuer_url: 'https://auth.example.org/realms/home',
  client_id: 'zelvora',
  redirect_uris: ['https://food.example.org/api/auth/oidc/callback/3'],
  scope: 'openid',
  token_endpoint_auth_method: 'client_secret_basic',
  admin_group_claim: 'groups',
  admin_group_value: 'Cooks',
  auto_link_verified_email: 1,
  auto_register_new_users: 0,
  is_active: 0,
  logo_url: null,
};

/** The requests that the server has got, and its next answers. */
let sent: { method: string; path: string; body?: Record<string, unknown> }[];
/**
 * Each request takes the first answer from this queue. Once it is empty, the server replies 200
 * with the keycloak list, which is what the reload after a save or a deletion gets.
 */
let answers: [status: number, body: object][];
let panel: AuthenticationPanel;
beforeEach(() => {
  sent = [];
  answers = [];
  panel = new AuthenticationPanel();
  vi.stubGlobal('fetch', async (url: string, { method = 'GET', body }: RequestInit = {}) => {
    // The base lets URL parse a relative path. Only the pathname is recorded.
    const { pathname: path } = new URL(url, 'http://x');
    sent.push({ method, path, body: body ? JSON.parse(String(body)) : undefined });
    const [status, answer] = answers.shift() ?? [200, { providers: [keycloak] }];
    return new Response(JSON.stringify(answer), {
      status,
      headers: { 'Content-Type': 'application/json' },
    });
  });
});
/**
 * Nothing here empties the toasts between the tests, so only the newest one is compared.
 */
const told = () => get(toasts).at(-1)?.message;

// A row gives a single field, so detection has to work without the others. "At work" matches no
// product and falls back to custom.
test.each([
  [{ display_name: 'My KEYCLOAK' }, 'keycloak'],
  [{ display_name: 'Authentik, not Google' }, 'authentik'],
  [{ issuer_url: 'https://x.example/application/o/food/' }, 'authentik'],
  [{ issuer_url: 'https://home.eu.auth0.com/' }, 'auth0'],
  [{ display_name: 'At work' }, 'custom'],
])('%j is known as %s', (provider, id) => {
  expect(detectPreset(provider)).toBe(id);
});

test('choosing a product fills in its usual settings, and keeps what was typed', () => {
  panel.startNewProvider();
  Object.assign(panel.draft!, { issuer_url: 'https://x.example', admin_group_value: 'Cooks' });
  panel.applyPreset('keycloak');
  expect(panel.draft).toMatchObject({
    issuer_url: 'https://x.example',
    display_name: 'Keycloak',
    token_endpoint_auth_method: 'client_secret_basic',
    admin_group_value: 'Cooks',
    redirect_uris: [expect.stringMatching(/callback\/:providerId$/)],
  });
  panel.draft!.display_name = 'At home';
  // Keycloak is already the chosen preset, so this second call returns early and the typed name
  // survives.
  panel.applyPreset('keycloak');
  expect(panel.draft!.display_name).toBe('At home');
  panel.applyPreset('google');
  // A different product does overwrite the name. "Cooks" goes too, although it survived Keycloak,
  // because only the fields found in a preset's defaults are replaced.
  expect(panel.draft).toMatchObject({ display_name: 'Google', admin_group_value: '' });
});

test('a provider is saved only if it is complete, and its secret only if one was typed', async () => {
  panel.startNewProvider();
  // A space is truthy, so only the trim in saveProvider catches it. No request may be sent then.
  panel.draft!.issuer_url = ' ';
  await panel.saveProvider();
  expect([told(), sent]).toEqual(['Issuer URL and Client ID are required', []]);

  panel.editProvider(keycloak);
  panel.draft!.display_name = 'Home';
  answers = [[409, { error: 'Allow password login first.' }]];
  await panel.saveProvider();
  expect(told()).toBe('Allow password login first.');
  // The draft is dropped only after the server has accepted it, so what was typed is still there
  // after the 409.
  expect(panel.draft).toMatchObject({ display_name: 'Home' });
  expect(sent[0]!.body).not.toHaveProperty('client_secret');

  panel.draft!.client_secret = 'new';
  // This answers the PUT, and the reload after it gets the default list. The refused save caused
  // no reload, so the second PUT is sent[1].
  answers = [[200, keycloak]];
  await panel.saveProvider();
  expect(sent[1]).toMatchObject({ method: 'PUT', body: { client_secret: 'new' } });
  expect([panel.draft, panel.busy, panel.providers]).toEqual([undefined, false, [keycloak]]);
});

test('after deleting the provider that is open there is nothing left to save', async () => {
  panel.editProvider(keycloak);
  // This must not be awaited yet, because it waits for the dialog that the next line answers.
  const done = panel.deleteProvider(keycloak);
  get(confirmRequest)!.resolve(true);
  await done;
  expect([sent[0]!.method, panel.draft]).toEqual(['DELETE', undefined]);
});

test('an address that was entered twice doesn’t break the list', () => {
  const [uri] = keycloak.redirect_uris;
  const provider = { ...keycloak, redirect_uris: [uri!, uri!] };
  const row = mount(ProviderRow, { target: document.body, props: { panel, provider } });
  expect(document.querySelectorAll('code')).toHaveLength(1);
  // Vitest waits for the returned promise, so the row is gone before the next test.
  return unmount(row);
});

test('passwords stay allowed until the server has accepted the change', async () => {
  await panel.loadData();
  // The only provider is inactive, so this is refused before a dialog opens and can be awaited
  // directly.
  await panel.setPasswordLogin();
  expect(told()).toMatch(/^Add at least one active/);

  // With an active provider the panel gets as far as the dialog, which turnOff needs.
  answers = [[200, { providers: [{ ...keycloak, is_active: 1 }] }]];
  await panel.loadData();
  const turnOff = async (isSure: boolean) => {
    const done = panel.setPasswordLogin();
    get(confirmRequest)!.resolve(isSure);
    await done;
    return panel.isPasswordLogin;
  };
  const before = sent.length;
  // After a "no" in the dialog the number of requests stays the same.
  expect([await turnOff(false), sent.length]).toEqual([true, before]);
  answers = [[409, { error: 'Link your own account first.' }]];
  // The person agreed, but the 409 throws before the flag is assigned, so it is still true.
  expect([await turnOff(true), told()]).toEqual([true, 'Link your own account first.']);
  answers = [[200, { enable_email_password_login: false }]];
  expect([await turnOff(true), told()]).toEqual([false, 'Password login disabled']);
});

test('after a failed load the known list stays, with an error', async () => {
  await panel.loadData();
  // The first load used the default answer. This one fails, and must set the problem without
  // touching the list.
  answers = [[500, { error: 'The server failed.' }]];
  await panel.loadData();
  expect([panel.providers, panel.problem]).toEqual([[keycloak], 'The server failed.']);
});
