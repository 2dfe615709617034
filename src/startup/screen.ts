import { mount, unmount } from 'svelte';
import { painted } from '@/platform/painted';
import App from '../App.svelte';
import { showDatabaseError } from './database-error';

const place = () => document.getElementById('app')!;
let app: ReturnType<typeof mount> | undefined;

/** What follows it in the start waits until there is something to see. */
export async function showApp(): Promise<void> {
  app = mount(App, { target: place() });
  await painted();
}

/** In the place of whatever screen is there. */
export async function showFailure(): Promise<void> {
  try {
    if (app) await unmount(app);
  } finally {
    showDatabaseError(place());
  }
}
