import { JsonFile } from '../json-file';
import { Plugin } from '../plugin';

interface Prompt {
  androidTitle?: string;
  androidSubtitle?: string;
  reason?: string;
  cancelTitle?: string;
  androidConfirmationRequired?: boolean;
}

const failure = (message: string, code: string) => Object.assign(new Error(message), { code });

/** The phone's fingerprint reader: it knows the fingers that were enrolled, and waits for one of them. */
export class BiometricAuth extends Plugin {
  readonly name = 'BiometricAuthNative';
  readonly #fingers = new JsonFile<true>(this.device.file('fingers.json'));
  #waiting?: { prompt: Prompt; pass: () => void; fail: (error: Error) => void };

  readonly methods = {
    checkBiometry: () => {
      const isAvailable = this.#fingers.size > 0;
      const code = isAvailable ? '' : 'biometryNotEnrolled';
      const reason = isAvailable ? '' : 'The user does not have any biometrics enrolled.';
      return {
        isAvailable,
        reason,
        code,
        strongBiometryIsAvailable: isAvailable,
        strongReason: reason,
        strongCode: code,
        biometryType: 3,
        biometryTypes: [3],
        deviceIsSecure: isAvailable,
      };
    },
    internalAuthenticate: (prompt: Prompt) => {
      if (!this.#fingers.size) throw failure('No fingerprints enrolled.', 'biometryNotEnrolled');
      return new Promise<void>((pass, fail) => (this.#waiting = { prompt, pass, fail }));
    },
  };

  enrol(finger: string): void {
    this.#fingers.set(finger, true);
  }
  /** The question that the phone shows over the app at the moment. */
  get prompt(): Prompt | undefined {
    return this.#waiting?.prompt;
  }
  /** Touches the reader. After a finger that it doesn't know it goes on waiting. */
  touch(finger: string): void {
    if (this.#fingers.has(finger)) this.#end().pass();
  }
  /** The person taps the button under the prompt. */
  cancel(): void {
    this.#end().fail(failure('Cancel button was pressed', 'userCancel'));
  }

  #end() {
    if (!this.#waiting) throw new Error('The phone asks for no finger');
    const waiting = this.#waiting;
    this.#waiting = undefined;
    return waiting;
  }
}
