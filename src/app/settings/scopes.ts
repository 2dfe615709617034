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

/** Settings that change hands, or whose server changes its address. What is already there stays. */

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
    // Without storage there is nothing to move.
  }
};

/** Once per device: settings of a time when keys did not name their server. */
export function migrateSettingScope(): void {
  quietly(() => {
    if (localStorage.getItem('zv:settings:scoped') === '1') return;
    const scope = settingScope();
    const ids = [...plainKeys(), ...secretKeys()].map((key) => /^hv_u(\d+)_/.exec(key)?.[1]);
    for (const id of new Set(ids)) if (id) move(`hv_u${id}_`, `hv_u${id}${scope}_`);
    localStorage.setItem('zv:settings:scoped', '1');
  });
}

/** The same person on the same server, now found under another address, or by another number. */
export function moveSettingScope(
  userId: string | number,
  oldServerUrl: string,
  oldUserId = userId,
): void {
  quietly(() => move(`hv_u${oldUserId}${settingScope(oldServerUrl)}_`, settingPrefix(userId)));
}

/** From one user of this server to another; null is nobody. Answers how many were copied. */
export const migrateSettingsPrefix = (
  fromUserId: string | number | null,
  toUserId: string | number | null,
) => move(settingPrefix(fromUserId), settingPrefix(toUserId));

/** Where a phone alone keeps them. */
const ALONE = settingPrefix(LOCAL_USER_ID, null);

/** What is there already gives way. With `only`, just these keys. */
async function copy(from: string, to: string, only?: ReadonlySet<string>): Promise<void> {
  const nameOf = (key: string) => key.slice(from.length);
  const goesAlong = (key: string) => isUnder(from)(key) && (!only || only.has(nameOf(key)));
  for (const key of plainKeys().filter(goesAlong))
    localStorage.setItem(to + nameOf(key), localStorage.getItem(key)!);
  for (const key of secretKeys().filter(goesAlong))
    await keepSecretValue(to + nameOf(key), readSecretValue(key));
}

/** What the person of a phone alone has chosen, for an account that they have from now on. */
export const copySettingsOfPhone = (to: string, only?: ReadonlySet<string>) =>
  copy(ALONE, to, only);
/** People who leave their server go on as they have set it up there, in the scope that `theirs` names. */
export async function bringSettingsToPhone(theirs: string): Promise<void> {
  await copy(theirs, ALONE);
  await clearSettings(isUnder(theirs));
}
export const forgetSettingsOfPhone = () => clearSettings(isUnder(ALONE));

/** Earlier versions kept the secrets among the other settings, whoever they belong to. */
export function adoptPlainSecrets(): void {
  for (const key of plainKeys())
    if (isSetting(key) && SECRETS.has(key.slice(key.lastIndexOf('_') + 1)))
      void adoptPlainCopy(key);
}
