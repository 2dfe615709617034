import { Capacitor } from '@capacitor/core';
import { isNative } from './native';

/** Whether this device knows a finger or a face, and if not, why. */
export interface BiometricStatus {
  isAvailable: boolean;
  reason: string;
  code: string;
  biometryType?: string;
}

/** The module, for the plugin itself can't be waited for: it takes `then` for one of its methods. */
const service = () => import('@aparajita/capacitor-biometric-auth');
const hasService = () => Capacitor.isPluginAvailable('BiometricAuthNative');

const unavailable = (reason: string, code: string): BiometricStatus => ({
  isAvailable: false,
  reason,
  code,
});

/** Never fails. */
export async function getStatus(): Promise<BiometricStatus> {
  if (!isNative) return unavailable('PWA — biometric is Android-only', 'web');
  if (!hasService()) return unavailable('Biometric plugin unavailable', 'noPlugin');
  try {
    const { BiometricAuth } = await service();
    const { isAvailable, reason, code, biometryType } = await BiometricAuth.checkBiometry();
    return {
      isAvailable: !!isAvailable,
      reason: reason ?? '',
      code: code ?? '',
      biometryType: String(biometryType ?? ''),
    };
  } catch (error) {
    return unavailable((error as Error).message || 'Probe failed', 'error');
  }
}

export const isAvailable = async () => (await getStatus()).isAvailable;

/** Asks for the finger. False for who cancels, and for a stranger's. */
export async function authenticate(reason = 'Sign in to Zelvora'): Promise<boolean> {
  if (!isNative || !hasService()) return false;
  try {
    const { BiometricAuth } = await service();
    await BiometricAuth.authenticate({
      reason,
      cancelTitle: 'Use Password',
      androidTitle: 'Zelvora',
      androidSubtitle: reason,
      androidConfirmationRequired: false,
    });
    return true;
  } catch {
    return false;
  }
}
