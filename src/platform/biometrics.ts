import { Capacitor } from '@capacitor/core';
import { translate } from '@/i18n';
import { isNative } from './native';

/** Whether the person can sign in with a fingerprint or their face on this device, and if not, why. */
export interface BiometricStatus {
  isAvailable: boolean;
  reason: string;
  code: string;
  biometryType?: string;
}

/**
 * Returns the module, not the plugin: `await` would call `then` on the plugin, which takes it for a method
 * of the phone.
 */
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

/** Asks for a fingerprint or the face. Returns false if the person cancels or isn't recognised. */
export async function authenticate(reason = translate('login.biometric.prompt')): Promise<boolean> {
  if (!isNative || !hasService()) return false;
  try {
    const { BiometricAuth } = await service();
    await BiometricAuth.authenticate({
      reason,
      cancelTitle: translate('login.biometric.use_password'),
      androidTitle: 'Zelvora',
      androidSubtitle: reason,
      androidConfirmationRequired: false,
    });
    return true;
  } catch {
    return false;
  }
}
