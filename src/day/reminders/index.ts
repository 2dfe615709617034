import { derived } from 'svelte/store';
import { isNative } from '@/app/runtime';
import { currentUser } from '@/app/session';
import { reminderSettings } from '@/app/settings/reminding';
import { serverReminds } from './server-reminds';

/** Somebody may still be typing the address of their push service. */
const PAUSE = 500;

/** A phone reminds by itself. A browser only sees to it that its server knows what to remind of. */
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
