import type { Condition, Section } from '../section';

/** Who has a server without accounts sees to it alone. */
const isForAdministrators: Condition = ({ way, hasAccounts, role }) =>
  way !== 'phone alone' && (!hasAccounts || role === 'admin');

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
    id: 'email',
    title: 'settings.email.section',
    icon: 'mail',
    group: 'settings_admin_group',
    listed: (facts) => isForAdministrators(facts) && facts.role === 'admin',
    words: 'email, smtp, mail, password reset, invites, notifications',
    load: () => import('../email/EmailSection.svelte'),
    names: ['settings_email.form.host', 'settings_email.form.from'],
  },
];
