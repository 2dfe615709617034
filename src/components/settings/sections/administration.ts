import type { Condition, Section } from '../section';

/** Who has a server without accounts sees to it alone. */
const isForAdministrators: Condition = ({ way, hasAccounts, role }) =>
  way !== 'phone alone' && (!hasAccounts || role === 'admin');

const isAdministrator: Condition = (facts) => isForAdministrators(facts) && facts.role === 'admin';

/** What administrators set for everybody. */
export const administration: readonly Section[] = [
  {
    id: 'users',
    title: 'settings.users.section',
    icon: 'group',
    group: 'settings_admin_group',
    listed: isForAdministrators,
    words: `users, user management, accounts, login, admin, register, invite, revoke, pending invite,
      session, session duration, password policy, strong password, strong passwords, require strong,
      zxcvbn`,
    load: () => import('../users/UsersSection.svelte'),
    names: [
      'settings.users.invite_user',
      'settings.users.strong_passwords',
      'settings.users.session_duration',
    ],
  },
  {
    id: 'authentication',
    title: 'settings.authentication.section',
    icon: 'vpn_key',
    group: 'settings_admin_group',
    words: `authentication, auth, sso, single sign-on, single sign on, oidc, openid, authentik, keycloak,
      authelia, pocket id, auth0, google, password login, admin group`,
    listed: ({ way, hasAccounts, role }) =>
      way !== 'phone alone' && hasAccounts && role === 'admin',
    load: () => import('../authentication/AuthenticationSection.svelte'),
    names: ['settings_auth.providers.section_title', 'settings_auth.password_login.label'],
  },
  {
    id: 'email',
    title: 'settings.email.section',
    icon: 'mail',
    group: 'settings_admin_group',
    listed: isAdministrator,
    words: 'email, smtp, mail, password reset, invites, notifications',
    load: () => import('../email/EmailSection.svelte'),
    names: ['settings_email.form.host', 'settings_email.form.from'],
  },
  {
    id: 'apiTokens',
    title: 'settings.api_tokens.section',
    icon: 'key',
    group: 'settings_admin_group',
    listed: isAdministrator,
    words: `api, api tokens, token, federation, panvelo, dravick, bearer, integration, integrations, external,
      third-party, third party`,
    load: () => import('../api-tokens/ApiTokensSection.svelte'),
    names: [],
  },
  {
    id: 'webhooks',
    title: 'settings.webhooks.section',
    icon: 'webhook',
    group: 'settings_admin_group',
    listed: isAdministrator,
    words: `webhooks, webhook, automation, n8n, home assistant, ifttt, push, event, integration, integrations,
      http post, callback url, signature, hmac, secret`,
    load: () => import('../webhooks/WebhooksSection.svelte'),
    names: [],
  },
];
