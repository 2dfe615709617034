/*
 * Holds the state behind the settings of food sharing and passes changes on to the server.
 * `loadSharingConfig` fills in the switch and the choice for each kind, which can then be edited
 * without anything being sent. `applyBulkShare` sends the edited choices and afterwards stores
 * them for the next visit, whereas the switch is saved as soon as it is changed. All edits of a
 * choice go through `#choose`, which also fetches the members when they are needed.
 */
import { showError, showSuccess } from '@/app/notices';
import { explain } from '@/app/server/explain';
import {
  keepChoice,
  readMembers,
  readSharing,
  shareAll,
  type SharedKind,
  type ShareMember,
  type Visibility,
} from '@/data/api/sharing';
import { toggled } from '@/domain/lists';
import { translate } from '@/i18n';

export const SHARED_KINDS: readonly SharedKind[] = ['foods', 'meals', 'recipes'];

interface Choice {
  visibility: Visibility;
  users: readonly number[];
}
/**
 * One object can serve all three kinds because choices are replaced as a whole and not changed in
 * place.
 */
const NOBODY: Choice = { visibility: 'private', users: [] };

/** The settings of food sharing. */
export class Sharing {
  isLoaded = $state(false);
  /** Why the settings could not be loaded. */
  error = $state('');
  isOn = $state(false);
  /** Who can see the records that exist already. */
  choices = $state.raw<Record<SharedKind, Choice>>({
    foods: NOBODY,
    meals: NOBODY,
    recipes: NOBODY,
  });
  members = $state.raw<readonly ShareMember[]>();
  membersError = $state('');
  isApplying = $state(false);

  loadSharingConfig = async (): Promise<void> => {
    this.error = '';
    try {
      const { sharing_enabled, bulk } = await readSharing();
      this.isOn = sharing_enabled === true;
      if (!bulk)
        console.warn(
          '[bulk-share] server returned no `bulk` field on /api/app-config/sharing — server probably needs to redeploy',
        );
      for (const kind of SHARED_KINDS) {
        // A kind that the answer lacks becomes private without users.
        const { visibility, user_ids } = bulk?.[kind] ?? {};
        const users = Array.isArray(user_ids) ? user_ids : [];
        this.#choose(kind, { visibility: (visibility || 'private') as Visibility, users });
      }
      this.isLoaded = true;
    } catch (error) {
      this.error = explain(error);
    }
  };

  async saveSharingEnabled(isOn: boolean): Promise<void> {
    this.isOn = isOn;
    try {
      await keepChoice('sharing_enabled', String(isOn));
    } catch (error) {
      // The switch moves before the server answers, so a failure has to move it back.
      this.isOn = !isOn;
      showError(explain(error));
    }
  }

  chooseVisibility(kind: SharedKind, visibility: Visibility): void {
    this.#choose(kind, { ...this.choices[kind], visibility });
  }

  toggleShareMember(kind: SharedKind, id: number): void {
    const { visibility, users } = this.choices[kind];
    this.#choose(kind, { visibility, users: toggled(users, id) });
  }

  loadShareMembers = async (): Promise<void> => {
    // Members that are there already are kept. After a failure `members` stays undefined, so the
    // next call tries again.
    if (this.members) return;
    this.membersError = '';
    try {
      this.members = await readMembers();
    } catch (error) {
      this.membersError = explain(error);
    }
  };

  /** Applies the choices for all three kinds, even if they weren't changed. */
  async applyBulkShare(): Promise<void> {
    if (this.isApplying) return;
    this.isApplying = true;
    // Copied before the first wait, so that what is stored matches what was shared. Users count
    // only for `specific`: a private choice with users 3 and 5 is sent with an empty list.
    const choices = SHARED_KINDS.map((kind) => {
      const { visibility, users } = this.choices[kind];
      return { kind, visibility, users: visibility === 'specific' ? [...users] : [] };
    });
    try {
      await Promise.all(
        choices.map(({ kind, visibility, users }) => shareAll(kind, visibility, users)),
      );
      // Reached only if all three kinds were shared; one failure skips it.
      await this.#persistBulkConfig(choices);
      showSuccess(translate('settings_sharing.updated'));
    } catch (error) {
      showError(translate('settings_sharing.failed', { error: explain(error) }));
    }
    this.isApplying = false;
  }

  /** Stores the choices to show them next time. If that fails, the records are shared all the same. */
  async #persistBulkConfig(choices: { kind: SharedKind; visibility: string; users: number[] }[]) {
    const toStore = [
      ...choices.map(({ kind, visibility }) => [`bulk_vis_${kind}`, visibility] as const),
      ...choices.map(({ kind, users }) => [`bulk_users_${kind}`, JSON.stringify(users)] as const),
    ];
    // Each failure is caught on its own, so the others are still stored and success is reported.
    await Promise.all(
      toStore.map(([key, value]) =>
        keepChoice(key, value).catch((error) =>
          console.warn('[bulk-share] failed to persist', key, error.status),
        ),
      ),
    );
  }

  #choose(kind: SharedKind, choice: Choice): void {
    // `$state.raw` notices only a new object, not a change inside the old one.
    this.choices = { ...this.choices, [kind]: choice };
    if (choice.visibility === 'specific') void this.loadShareMembers();
  }
}
