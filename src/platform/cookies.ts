/*
 * Deletes the cookie `key` of the given URL through Capacitor.
 */
import { CapacitorCookies } from '@capacitor/core';

export const deleteCookie = (url: string, key: string) =>
  CapacitorCookies.deleteCookie({ url, key });
