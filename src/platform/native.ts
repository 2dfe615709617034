import { Capacitor } from '@capacitor/core';

/** Whether the page runs in the phone's app. This never changes while the page is open. */
export const isNative = Capacitor.isNativePlatform();
