import { _applySetting, getSetting } from '@/app/settings';
import type { CurrentUser } from '@/domain/records';

/** The settings in which people without an account describe themselves. */
const SETTINGS = {
  full_name: 'localUserName',
  nickname: 'localUserNickname',
  birthday: 'dob',
  gender: 'gender',
  avatar_url: 'localUserAvatar',
} satisfies Partial<Record<keyof CurrentUser, string>>;
type Profile = Partial<Record<keyof typeof SETTINGS, string>>;
const FIELDS = Object.entries(SETTINGS) as [keyof Profile, string][];

/** Returns how the person has described themselves without an account. */
export const localProfile = (): Profile =>
  Object.fromEntries(
    FIELDS.flatMap(([field, key]) => {
      const text = String(getSetting(key) ?? '').trim();
      return text ? [[field, text]] : [];
    }),
  );

/** Stores an account's profile in the settings, for a person who goes on without the account. */
export function keepProfile(user: CurrentUser | null, write = _applySetting): void {
  for (const [field, key] of FIELDS) if (user?.[field]) write(key, user[field]);
}
