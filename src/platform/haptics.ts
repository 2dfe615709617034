import { Haptics, ImpactStyle } from '@capacitor/haptics';
import { isNative } from './native';

/** A pulse that the hand feels, on a phone that has one to give. */
export async function pulse(strength: 'light' | 'medium'): Promise<void> {
  if (!isNative) return;
  try {
    const style = strength === 'light' ? ImpactStyle.Light : ImpactStyle.Medium;
    await Haptics.impact({ style });
  } catch {}
}
