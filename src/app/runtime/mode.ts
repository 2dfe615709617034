import { isNative } from '@/platform/native';

export type NativeMode = 'server' | 'local';

/** How the phone is used; null on the web and until the person has chosen. */
export function getNativeMode(): NativeMode | null {
  const mode = isNative && localStorage.getItem('zv:nativeMode');
  return mode === 'server' || mode === 'local' ? mode : null;
}

export function setNativeMode(mode: NativeMode | null): void {
  if (mode) localStorage.setItem('zv:nativeMode', mode);
  else localStorage.removeItem('zv:nativeMode');
}

export const needsNativeSetup = () => isNative && !getNativeMode();
