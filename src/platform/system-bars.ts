import { SystemBars, type SystemBarsStyle } from '@capacitor/core';
import { isNative } from './native';

/** The clock and the battery stand on the page. This keeps them readable on its background. */
export function matchSystemBars(theme: 'dark' | 'light'): void {
  if (!isNative) return;
  const style = theme.toUpperCase() as SystemBarsStyle;
  SystemBars.setStyle({ style }).catch((error) => console.warn('[theme] system bars:', error));
}
