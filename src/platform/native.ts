import { Capacitor } from '@capacitor/core';

/** Whether the page runs inside the phone's shell. Fixed for the life of the page. */
export const isNative = Capacitor.isNativePlatform();
