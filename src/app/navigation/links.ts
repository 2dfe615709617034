import { showError, showSuccess } from '@/app/notices';
import { translate } from '@/i18n';
import { closeBrowser } from '@/platform/browser';
import { navigateTo } from './route';

/** The names of the watch providers, by the parameter in the address with which their pages lead back. */
const watchProviders = {
  fitbit: 'Fitbit',
  google_health: 'Google Health',
  withings: 'Withings',
  garmin: 'Garmin',
};

/** Reads from the address whether a watch provider has given access. */
export function accessIn(query: URLSearchParams) {
  const returned = (result: string) =>
    Object.entries(watchProviders).find(([name]) => query.get(name) === result)?.[1];
  const connected = returned('connected');
  const name = connected ?? returned('error');
  return (
    name && {
      name,
      isGiven: !!connected,
      reason: query.get('msg') || translate('errors.authorization_failed'),
    }
  );
}

/**
 * Handles a link that opened the app: the way back from a page that the app had opened in the
 * browser. A sign-in is passed on to `onSignIn`.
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
  // Only the names are logged, because the values are codes and tokens.
  console.log('[app] deep link received:', kind, [...query.keys()].join(' '));

  if (kind === 'oidc-callback') return void (await onSignIn(query));
  const access = accessIn(query);
  if (!access) return;
  if (access.isGiven) showSuccess(translate('shell.provider_connected', { name: access.name }));
  else showError(access.reason);
  await navigateTo('/wellness');
}
