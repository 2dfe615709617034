import { Haptics, ImpactStyle } from '@capacitor/haptics';
import { isNative } from './native';

/** Makes the phone vibrate briefly, if it can. */
export async function vibrate(strength: 'light' | 'medium'): Promise<void> {
  if (!isNative) return;
  try {
    const style = strength === 'light' ? ImpactStyle.Light : ImpactStyle.Medium;
    await Haptics.impact({ style });
  } catch {}
}
