/*
 * Reads the people, invitations and server settings in one go and sends changes to the server.
 * Changing a role, removing a person and revoking an invitation all pass through `#do`, which
 * reports the outcome and then reads everything again, so the lists follow the server. `invite`
 * does these steps itself because it has to keep the result. `choose` instead changes its field
 * first and takes that back on failure.
 */
import { confirmDialog, showError, showSuccess } from '@/app/notices';
import { explain } from '@/app/server/explain';
import { ServerError } from '@/app/server/request';
import * as household from '@/data/api/household';
import type {
  InviteResult,
  PendingInvite,
  HouseholdMember,
  Role,
  ServerConfig,
} from '@/data/api/household';
import { translate, type TextKey } from '@/i18n';

/**
 * An empty full name counts as missing too, so the username takes its place.
 */
export const personName = ({ full_name, username }: HouseholdMember) => full_name || username;

/** Everybody on this server, and the invitations. */
export class People {
  all = $state.raw<HouseholdMember[]>([]);
  invites = $state.raw<PendingInvite[]>([]);
  config = $state.raw<ServerConfig>({});
  /**
   * Whether everything was read. Before that nothing may be changed, because it would overwrite
   * what isn't known yet.
   */
  isLoaded = $state(false);
  error = $state('');
  lastInvite = $state.raw<(InviteResult & { email: string }) | null>(null);

  async load(): Promise<void> {
    this.error = '';
    try {
      // The fields are assigned only once all three requests have succeeded. If one fails, the
      // earlier values and `isLoaded` stay as they were.
      [this.all, this.invites, this.config] = await Promise.all([
        household.readPeople(),
        household.readInvites(),
        household.readServerConfig(),
      ]);
      this.isLoaded = true;
    } catch (error) {
      this.error = explain(error);
    }
  }

  /**
   * Returns false only if `work` fails. `load` catches its own errors, so a failed reload shows up
   * in `error` while this still returns true.
   */
  async #do(work: () => Promise<unknown>, done: string): Promise<boolean> {
    try {
      await work();
    } catch (error) {
      showError(explain(error));
      return false;
    }
    showSuccess(done);
    await this.load();
    return true;
  }

  /** Returns whether the person has the role now. */
  async changeRole(person: HouseholdMember, role: Role): Promise<boolean> {
    const name = personName(person);
    // Picks the dialog's texts: the role "user" leads to `settings.users.demote_title`, and its
    // confirmation is marked as dangerous.
    const step = role === 'admin' ? 'promote' : 'demote';
    const agreed = await confirmDialog({
      title: translate(`settings.users.${step}_title`, { name }),
      message: translate(`settings.users.${step}_message`),
      confirmText: translate(`settings.users.${step}_confirm`),
      dangerous: role === 'user',
    });
    const done = translate('settings.users.toast_role_changed', {
      name,
      role: translate(`settings.users.role_${role}`),
    });
    // If the person declines, this is false and no request is sent.
    return agreed && this.#do(() => household.changeRole(person.id, role), done);
  }

  remove = ({ id }: HouseholdMember) =>
    this.#do(() => household.removePerson(id), translate('settings.users.toast_user_deleted'));

  /** Returns whether the invitation was created. `lastInvite` then says how the person gets it. */
  async invite(role: Role, email: string): Promise<boolean> {
    // Cleared first, so that a failed attempt doesn't leave the previous invitation on show.
    this.lastInvite = null;
    try {
      // An empty address is sent as undefined, but `lastInvite` keeps the empty text.
      this.lastInvite = { email, ...(await household.invite(role, email || undefined)) };
    } catch (error) {
      showError(explain(error));
      return false;
    }
    if (this.lastInvite.sent) showSuccess(translate('settings.users.invite_sent_to', { email }));
    await this.load();
    return true;
  }

  async revoke({ token }: PendingInvite): Promise<void> {
    const text = (key: TextKey) => translate(key);
    const agreed = await confirmDialog({
      title: text('settings.users.revoke_invite_title'),
      message: text('settings.users.revoke_invite_message'),
      confirmText: text('settings.users.revoke_confirm'),
      dangerous: true,
    });
    if (agreed)
      await this.#do(() => household.revokeInvite(token), text('settings.users.invite_revoked'));
  }

  /** Shows the new value at once. If the server refuses it, the old one is shown again. */
  async choose(key: 'password_policy' | 'session_hours', value: string): Promise<boolean> {
    const before = this.config;
    // A new object is needed because `$state.raw` reacts only to assignment. It also leaves
    // `before` untouched for going back.
    this.config = { ...before, [key]: value };
    try {
      await household.writeServerConfig(key, value);
      return true;
    } catch (error) {
      this.config = before;
      const msg = explain(error);
      // True if the error is a `ServerError` that isn't marked offline. It only selects the
      // wording for the password policy; for session hours the plain explanation is shown.
      const isRefused = error instanceof ServerError && !error.offline;
      const text = isRefused ? 'err_password_policy_prefix' : 'err_password_policy';
      showError(key === 'password_policy' ? translate(`settings.users.${text}`, { msg }) : msg);
      return false;
    }
  }
}
