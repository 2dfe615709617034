/*
 * Gathers what the conditions of settings depend on into one object. Its getters read stores and
 * window state at the moment of access, so Svelte can track each value separately, and conditions
 * receive this object as their argument.
 */
import { fromStore } from 'svelte/store';
import { innerWidth } from 'svelte/reactivity/window';
import { getWay } from '@/app/runtime';
import { currentUser, userMgmtActive } from '@/app/session';
import { envLocks, settings, type StoredSettings } from '@/app/settings';
import { notificationRefusal, remindersMayBeLate } from '@/platform/notifications';
import type { Condition, Facts } from './section';

/**
 * Each setting becomes a getter without a setter. Properties defined in this way aren't
 * enumerable, so Object.keys finds none of them.
 */
const values = Object.defineProperties(
  {},
  Object.fromEntries(
    Object.entries(settings).map(([key, store]) => {
      const value = fromStore<unknown>(store);
      return [key, { get: () => value.current }];
    }),
  ),
) as StoredSettings;

const user = fromStore(currentUser);
const accounts = fromStore(userMgmtActive);
const locks = fromStore(envLocks);
const refused = fromStore(notificationRefusal);
const late = fromStore(remindersMayBeLate);

/** What the settings depend on. A component that reads one of these values is updated when it changes. */
export const facts: Facts = {
  settings: values,
  get way() {
    return getWay();
  },
  get role() {
    return user.current?.role;
  },
  get hasAccounts() {
    return accounts.current;
  },
  get locks() {
    return locks.current;
  },
  get refusal() {
    return refused.current;
  },
  get isLate() {
    return late.current;
  },
  get width() {
    // The width is undefined where there is no window.
    return innerWidth.current ?? 0;
  },
};

/**
 * A setting without a condition is always shown as holding.
 */
export const conditionHolds = ({ when }: { when?: Condition }) => when?.(facts) ?? true;
