import { derived } from 'svelte/store';
import { isNative } from '@/app/runtime';
import { currentUser } from '@/app/session';
import { reminderSettings } from '@/app/settings/reminding';
import { serverReminds } from './server-reminds';

/** In milliseconds. The person may still be typing the address of their push service. */
const PAUSE = 500;

/**
 * Phones show reminders themselves. A browser only makes sure that its server knows the person's
 * settings.
 */
export async function followReminders(): Promise<void> {
  if (isNative) return (await import('./phone')).followPhone();
  let timer: ReturnType<typeof setTimeout>;
  derived([reminderSettings, currentUser], ([wishes, user]) => user && wishes).subscribe(
    (wishes) => {
      clearTimeout(timer);
      timer = setTimeout(() => wishes && void serverReminds(wishes), PAUSE);
    },
  );
}
