import { get } from 'svelte/store';
import { showError, showSuccess } from '@/app/notices';
import { getWay } from '@/app/runtime';
import { currentUser, sameSession, userMgmtActive } from '@/app/session';
import { getSetting, setSetting } from '@/app/settings';
import { Sending } from '@/components/ui/sending.svelte';
import { setLocalUser, showAccount } from '@/data/account';
import { ZvApi } from '@/data/api';
import type { CurrentUser } from '@/domain/records';
import { translate } from '@/i18n';
import { dataUrlOf, fileOf } from '@/platform/data-url';
import { downscaleImage, isPicture } from '@/platform/picture';

type Field = 'full_name' | 'nickname' | 'birthday' | 'gender' | 'avatar_url' | 'email';
type Fields = Record<Field, string>;

/** The settings that hold the profile of people without an account. */
const SETTINGS: Record<Exclude<Field, 'email'>, string> = {
  full_name: 'localUserName',
  nickname: 'localUserNickname',
  birthday: 'dob',
  gender: 'gender',
  avatar_url: 'localUserAvatar',
};

const LONGEST = 1024;

function filledIn(read: (field: Field) => unknown): Fields {
  const fields = ['full_name', 'nickname', 'birthday', 'gender', 'avatar_url', 'email'] as const;
  return Object.fromEntries(fields.map((field) => [field, read(field) ?? ''])) as Fields;
}
const ofSettings = () =>
  filledIn((field) => (field === 'email' ? '' : getSetting(SETTINGS[field])));
/** What people have answered to the first questions, which is kept in the settings. */
const ANSWERS = ['birthday', 'gender'] as const;
const ofAccount = (user: CurrentUser | null) => {
  const answers = Object.fromEntries(ANSWERS.map((field) => [field, getSetting(SETTINGS[field])]));
  return filledIn((field) => user?.[field] || answers[field]);
};

/** The person's profile. It is stored in their account, or in the settings if there are no accounts. */
export class Profile extends Sending {
  readonly isLocal = getWay() === 'phone alone' || !get(userMgmtActive);
  fields = $state(this.isLocal ? ofSettings() : ofAccount(get(currentUser)));
  isUploading = $state(false);
  /** Whether the typed birthday isn't a date. The field says so, and the form can't be saved. */
  isBirthdayWrong = $state(false);

  async save(): Promise<void> {
    if (this.isBirthdayWrong) return;
    const failed = (error: unknown) => {
      console.warn('[profile] not saved:', (error as Error).message);
      showError(translate('profile.errors.save_failed'));
    };
    return this.run(async () => {
      if (this.isLocal) this.#keep();
      else await this.#send();
      showSuccess(translate('profile.saved'));
    }, failed);
  }

  #keep(): void {
    const { email: _, avatar_url, ...texts } = this.fields;
    for (const [field, text] of Object.entries(texts))
      setSetting(SETTINGS[field as keyof typeof texts], text.trim());
    if (avatar_url) setSetting(SETTINGS.avatar_url, avatar_url);
    setLocalUser({ setUserId: getWay() === 'phone alone' });
  }

  async #send(): Promise<void> {
    const isOurs = sameSession();
    const { user } = await ZvApi.updateProfile({ ...this.fields });
    if (!isOurs()) return;
    // Otherwise an emptied birthday would come back from there.
    for (const field of ANSWERS) setSetting(SETTINGS[field], this.fields[field]);
    if (user) showAccount(user);
  }

  /** Shows the photo at once. It is saved with the rest of the form. */
  async takePhoto(picture: File): Promise<void> {
    this.isUploading = true;
    try {
      const whole = await dataUrlOf(picture);
      if (!(await isPicture(whole))) return showError(translate('errors.photo_unreadable'));
      const small = await downscaleImage(whole, LONGEST);
      this.fields.avatar_url = await ZvApi.uploadImage(fileOf(small, 'photo.jpg'));
    } catch (error) {
      console.warn('[profile] no photo:', (error as Error).message);
      showError(translate('profile.errors.upload_failed'));
    } finally {
      this.isUploading = false;
    }
  }
}
