import { mount, unmount } from 'svelte';
import { painted } from '@/platform/painted';
import App from '../App.svelte';
import { showDatabaseError } from './database-error';

const place = () => document.getElementById('app')!;
let app: ReturnType<typeof mount> | undefined;

/** The next steps of the start wait until the browser has drawn the screen. */
export async function showApp(): Promise<void> {
  app = mount(App, { target: place() });
  await painted();
}

/** Replaces whatever screen is shown. */
export async function showFailure(): Promise<void> {
  try {
    if (app) await unmount(app);
  } finally {
    showDatabaseError(place());
  }
}
