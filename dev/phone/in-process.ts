import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { onTestFinished, vi } from 'vitest';
import { runOn } from './globals';
import { Phone } from './phone';

export interface TestPhone {
  /** The phone that is on at the moment. `restart` replaces it. */
  readonly phone: Phone;
  /** Kills the app and opens it again. After that its modules have to be imported again. */
  restart(): void;
}

/**
 * This test runs on a phone: the modules that it imports from here on find the shell, local
 * storage and a real database. Without a folder the phone is new, and gone after the test.
 *
 *     const { restart } = startPhone();
 *     const { setMeta } = await import('@/db/meta');
 */
export function startPhone(folder?: string): TestPhone {
  const home = folder ?? mkdtempSync(join(tmpdir(), 'zelvora-phone-'));
  const switchOn = () => {
    const phone = new Phone(home);
    vi.resetModules();
    runOn(phone);
    return phone;
  };

  const browsers = Object.getOwnPropertyDescriptor(globalThis, 'localStorage');
  let phone = switchOn();
  onTestFinished(() => {
    phone.close();
    Reflect.deleteProperty(globalThis, 'androidBridge');
    // If there was no local storage before, the phone's stays, because the page may still use it
    // later.
    if (browsers) Object.defineProperty(globalThis, 'localStorage', browsers);
    vi.resetModules();
    if (!folder) rmSync(home, { recursive: true });
  });
  return {
    get phone() {
      return phone;
    },
    restart() {
      phone.close();
      phone = switchOn();
    },
  };
}

/**
 * Kills the app after some calls: the next one, and all after it, get no answer. Resolves when the
 * app is dead.
 */
export const killAfter = ({ phone }: TestPhone, calls: number): Promise<void> =>
  new Promise((resolve) => {
    const call = phone.call.bind(phone);
    let left = calls;
    phone.call = async (...asked) => {
      if (left-- > 0) return call(...asked);
      resolve();
      return new Promise(() => {});
    };
  });
