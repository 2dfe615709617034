import { showError, showSuccess } from '@/app/notices';
import { closeBrowser } from '@/platform/browser';
import { navigateTo } from './route';

/** Wellness providers, by the parameter that their return carries. */
const providers = {
  fitbit: 'Fitbit',
  google_health: 'Google Health',
  withings: 'Withings',
  garmin: 'Garmin',
};

/**
 * A link that opened the app: the way back from a page that it had opened in the browser. What a
 * sign-in brought back goes to `onSignIn`.
 */
export async function followLink(
  link: string,
  onSignIn: (result: URLSearchParams) => unknown,
): Promise<void> {
  await closeBrowser();
  let url: URL;
  try {
    url = new URL(link);
  } catch (error) {
    return console.warn('[app] deep link parse error:', (error as Error).message);
  }
  const kind = url.hostname.toLowerCase();
  const query = url.searchParams;
  // Names only: the values are codes and tokens.
  console.log('[app] deep link received:', kind, [...query.keys()].join(' '));

  if (kind === 'oidc-callback') return void (await onSignIn(query));
  const returned = Object.entries(providers).filter(([name]) => query.get(name));
  const connected = returned.some(([name]) => query.get(name) === 'connected');
  const failed = returned.some(([name]) => query.get(name) === 'error');
  if (connected) showSuccess(`${returned[0]![1]} connected!`);
  else if (failed) showError(query.get('msg') || 'Authorization failed');
  else return;
  await navigateTo('/wellness');
}
