import { expect, type Page } from '@playwright/test';
import { STORED_WAYS, type Way } from '@/app/runtime/way';
import { settingScope } from '@/app/settings/storage';
import type { CurrentUser } from '@/domain/records';

export interface Keepsakes {
  way: Way;
  server: string;
  user: CurrentUser | undefined;
  settings?: Record<string, unknown>;
}

/** The local storage of somebody who used the app before. */
export function localStorageOf({ way, server, user, settings = {} }: Keepsakes) {
  const serverUrl = way === 'phone with server' ? server : '';
  const userId = way === 'phone alone' ? 1 : user?.id;
  const items: Record<string, string | undefined> = {
    'zv:nativeMode': STORED_WAYS[way],
    'zv:serverUrl': serverUrl,
    'zv:lastServerUrl': serverUrl,
    'hv:userId': userId?.toString(),
    'zv:cachedUser': user && JSON.stringify(user),
    'zv:cachedUserMgmt': user && '1',
    // The person has answered the question about update checks with no.
    hv_updates_auto_check: '0',
    hv_updates_off_notice_seen: '1',
  };
  // People who have used a phone alone have answered the first questions.
  if (way === 'phone alone')
    settings = { setupComplete: true, unitMetadataMigrationV1: true, ...settings };
  const prefix = userId ? `hv_u${userId}${settingScope(serverUrl)}_` : 'hv_';
  for (const [key, value] of Object.entries(settings)) items[prefix + key] = JSON.stringify(value);
  return Object.entries(items).flatMap(([name, value]) => (value ? [{ name, value }] : []));
}

export const sessionCookie = (token: string) => ({
  name: 'zv_token',
  value: token,
  domain: 'localhost',
  path: '/',
  expires: -1,
  httpOnly: true,
  secure: false,
  sameSite: 'Lax' as const,
});

/** Waits until an editor's draft holds this text. It is written once the typing pauses. */
export const draftHolds = (page: Page, text: string) =>
  expect
    .poll(() =>
      page.evaluate(() =>
        Object.entries(localStorage)
          .filter(([key]) => key.includes(':draft:'))
          .map(([, draft]) => draft)
          .join(),
      ),
    )
    .toContain(text);
