/*
 * Describes the sections for running a server as data, each with a condition for the list and a
 * component to load. None is listed on a phone alone. The users section is also listed when there
 * are no accounts, whatever the role is, while the others require the admin role.
 */
import type { Condition, Section } from '../section';

/** On a server without accounts everybody is an administrator. */
const isForAdministrators: Condition = ({ way, hasAccounts, role }) =>
  way !== 'phone alone' && (!hasAccounts || role === 'admin');

/**
 * The first condition holds without accounts, so the role is asked again: with no accounts and an
 * undefined role, isForAdministrators is true but this is false.
 */
const isAdministrator: Condition = (facts) => isForAdministrators(facts) && facts.role === 'admin';

/** Sections with settings that apply to everybody on the server. */
export const administration: readonly Section[] = [
  {
    id: 'users',
    title: 'settings.users.section',
    icon: 'group',
    group: 'settings_admin_group',
    listed: isForAdministrators,
    words: 'settings_search.users',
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
    words: 'settings_search.authentication',
    // Accounts are required as well as the role, which isAdministrator doesn't check by itself.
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
    words: 'settings_search.email',
    load: () => import('../email/EmailSection.svelte'),
    names: ['settings_email.form.host', 'settings_email.form.from'],
  },
  {
    id: 'apiTokens',
    title: 'settings.api_tokens.section',
    icon: 'key',
    group: 'settings_admin_group',
    listed: isAdministrator,
    words: 'settings_search.api_tokens',
    // The names are empty, so the search finds this section by its words alone.
    load: () => import('../api-tokens/ApiTokensSection.svelte'),
    names: [],
  },
  {
    id: 'webhooks',
    title: 'settings.webhooks.section',
    icon: 'webhook',
    group: 'settings_admin_group',
    listed: isAdministrator,
    words: 'settings_search.webhooks',
    load: () => import('../webhooks/WebhooksSection.svelte'),
    names: [],
  },
];
