import { LOCAL_USER_ID } from '@/domain/records';
import {
  adoptPlainCopy,
  keepSecretValue,
  moveSecretValue,
  readSecretValue,
  secretKeys,
} from '@/platform/secrets';
import { SECRETS } from './table';
import {
  clearSettings,
  isSetting,
  isUnder,
  plainKeys,
  settingPrefix,
  settingScope,
} from './storage';

/** Moves settings when their user or their server changes. Values that are already there stay. */

const warn = (error: Error) =>
  console.warn('[settings] a secret could not be moved:', error.message);

function move(from: string, to: string): number {
  if (from === to) return 0;
  const target = (key: string) => to + key.slice(from.length);
  let copied = 0;
  for (const key of plainKeys().filter(isUnder(from))) {
    if (localStorage.getItem(target(key)) === null) {
      localStorage.setItem(target(key), localStorage.getItem(key)!);
      copied += 1;
    }
    localStorage.removeItem(key);
  }
  for (const key of secretKeys().filter(isUnder(from))) {
    if (readSecretValue(target(key)) === null) copied += 1;
    moveSecretValue(key, target(key)).catch(warn);
  }
  return copied;
}

const quietly = (run: () => void) => {
  try {
    run();
  } catch {
    // Without a storage there is nothing to move.
  }
};

/** Runs once per device, for settings from a time when their keys didn't name a server. */
export function migrateSettingScope(): void {
  quietly(() => {
    if (localStorage.getItem('zv:settings:scoped') === '1') return;
    const scope = settingScope();
    const ids = [...plainKeys(), ...secretKeys()].map((key) => /^hv_u(\d+)_/.exec(key)?.[1]);
    for (const id of new Set(ids)) if (id) move(`hv_u${id}_`, `hv_u${id}${scope}_`);
    localStorage.setItem('zv:settings:scoped', '1');
  });
}

/** Moves the settings of a person whose server now has another address, or who has another id there. */
export function moveSettingScope(
  userId: string | number,
  oldServerUrl: string,
  oldUserId = userId,
): void {
  quietly(() => move(`hv_u${oldUserId}${settingScope(oldServerUrl)}_`, settingPrefix(userId)));
}

/**
 * Copies settings from one user of this server to another. Null stands for the user of a server
 * without accounts. Returns how many were copied.
 */
export const migrateSettingsPrefix = (
  fromUserId: string | number | null,
  toUserId: string | number | null,
) => move(settingPrefix(fromUserId), settingPrefix(toUserId));

/** Begins the keys of all settings of a phone alone. */
const ALONE = settingPrefix(LOCAL_USER_ID, null);

/** Overwrites what is there. With `only`, it copies just these keys. */
async function copy(from: string, to: string, only?: ReadonlySet<string>): Promise<void> {
  const nameOf = (key: string) => key.slice(from.length);
  const goesAlong = (key: string) => isUnder(from)(key) && (!only || only.has(nameOf(key)));
  for (const key of plainKeys().filter(goesAlong))
    localStorage.setItem(to + nameOf(key), localStorage.getItem(key)!);
  for (const key of secretKeys().filter(goesAlong))
    await keepSecretValue(to + nameOf(key), readSecretValue(key));
}

/** Copies the settings of a phone alone to the account that its person has now. */
export const copySettingsOfPhone = (to: string, only?: ReadonlySet<string>) =>
  copy(ALONE, to, only);
/**
 * Copies the settings of people who leave their server to the phone. `theirs` begins the keys of
 * their account.
 */
export async function bringSettingsToPhone(theirs: string): Promise<void> {
  await copy(theirs, ALONE);
  await clearSettings(isUnder(theirs));
}
export const forgetSettingsOfPhone = () => clearSettings(isUnder(ALONE));

/** Moves secrets to the secure store. Earlier versions kept them among the other settings. */
export function adoptPlainSecrets(): void {
  for (const key of plainKeys())
    if (isSetting(key) && SECRETS.has(key.slice(key.lastIndexOf('_') + 1)))
      void adoptPlainCopy(key);
}
