import { get, writable } from 'svelte/store';
import { route } from '@/app/navigation';
import { showError, showSuccess, showToast } from '@/app/notices';
import { apiUrl, getWay, isNative, setAuthToken, setWay } from '@/app/runtime';
import { endSession, nativeSetupPending } from '@/app/session';
import { askMe, asOwnerOf, providerPath } from '@/data/api/account';
import { MINUTE } from '@/domain/lengths-of-time';
import { translate } from '@/i18n';
import { openBrowser } from '@/platform/browser';
import { deviceStorage, tabStorage } from '@/platform/browser-storage';
import { now } from '@/platform/clock';
import { appChallengeParam, redeemHandoff, type HandedOff } from './hand-off';
import { checkSession, loadAuthState } from './session';
import type { NewSession, SsoProvider } from './status';

/**
 * The server at which the person of a phone alone is signing in. The phone stays alone until its
 * data is there.
 */
const JOINING = 'zv:joining';
const joining = () => (getWay() === 'phone alone' && localStorage.getItem(JOINING)) || undefined;

/**
 * Set when the person of a phone alone is back from a sign-in provider, with a session at the
 * server that they chose.
 */
export const sessionToJoin = writable<{ url: string; session: NewSession } | null>(null);

/** Marks the tab that opened a provider's page, because the person comes back to the same tab. */
const GONE = 'zv:atProvider';
/** When this phone last sent somebody to a provider. */
const BEGUN = 'zv:signInBegun';
const PATIENCE = 10 * MINUTE;
/** The provider needs this to end its own session at a sign-out. */
const HINT = 'zv:oidc_logout_hint';

function leaveFor(path: string): void {
  tabStorage.write(GONE, 'true');
  location.assign(apiUrl(path));
}

/**
 * Opens the provider's page to sign in. The person comes back through the page's address or, on a
 * phone, through a link.
 */
export async function signInThrough({ id }: SsoProvider, server?: string): Promise<void> {
  const target = encodeURIComponent(location.hash || '#/');
  if (!isNative) return leaveFor(providerPath(id, `return=${target}`));
  localStorage.setItem(BEGUN, String(now().getTime()));
  const query = `mobile=1&return=${target}${await appChallengeParam()}`;
  if (server) localStorage.setItem(JOINING, server);
  const path = providerPath(id, query);
  await openBrowser(server ? server + path : apiUrl(path));
}

/**
 * Opens the provider's page to link its account with this one. The person comes back to their
 * profile.
 */
export const linkThrough = ({ id }: SsoProvider) =>
  leaveFor(providerPath(id, `link=1&return=${encodeURIComponent('#/profile')}`));

/** In milliseconds. The server's refusal says what to do instead, which takes a while to read. */
const READING = 15_000;
const showRefusal = (text: string) => showToast(decoded(text), READING, 'error');

/** Reads a provider's result from the page's address. Returns whether there was one. */
export async function handleOidcReturn(): Promise<boolean> {
  const { path, query: shown } = get(route);
  const query = new URLSearchParams(shown);
  const result = query.get('oidc');
  const failure = query.get('oidc_error');
  if (result === null && failure === null) return false;
  query.delete('oidc');
  query.delete('oidc_error');
  location.replace(`#${path}${query.size ? `?${query}` : ''}`);
  const wasGone = !!tabStorage.read(GONE);
  tabStorage.write(GONE, null);

  if (failure !== null) {
    // Anybody could send a link with an error text, so the text is shown only in the tab that
    // opened the provider.
    if (wasGone) showRefusal(failure);
  } else if (result === 'ok' || result === 'linked') {
    showSuccess(translate(result === 'ok' ? 'common.signed_in' : 'common.linked'));
    await checkSession();
  }
  return true;
}

/** Handles the link by which a provider's page leads back to the phone's app. */
export async function followSignInLink(query: URLSearchParams): Promise<void> {
  const begun = Number(localStorage.getItem(BEGUN));
  localStorage.removeItem(BEGUN);
  const isAwaited = now().getTime() - begun < PATIENCE;

  const failure = query.get('error');
  if (failure && begun) showRefusal(failure);
  if (failure) return;
  const code = query.get('code');
  let session: Partial<HandedOff> = {
    // Anybody can make such a link, so a session in it counts only if the person was signing in.
    token: (isAwaited && query.get('token')) || undefined,
    id_token_hint: query.get('id_token_hint'),
    provider_id: query.get('provider_id'),
  };
  try {
    if (code) session = await redeemHandoff(code, joining());
  } catch (error) {
    return showError((error as Error).message);
  }
  if (query.has('linked')) {
    showSuccess(translate('common.linked'));
    await loadAuthState();
  } else if (session.token) await enter(session as HandedOff);
}

async function join(url: string, token: string): Promise<void> {
  // The link that led back here is used up, so its person could only begin anew.
  const { user } = await askMe({ ...asOwnerOf(token, url), once: true });
  sessionToJoin.set({ url, session: { token, user: user ?? undefined } });
  location.hash = '#/settings/serverConnection';
}

async function enter({ token, id_token_hint, provider_id }: HandedOff): Promise<void> {
  const server = joining();
  if (server) return join(server, token).catch((error: Error) => showError(error.message));
  // The person before must not be shown for a moment with the new one's token.
  await endSession();
  await setAuthToken(token);
  if (id_token_hint && provider_id) {
    const hint = { providerId: String(provider_id), idTokenHint: id_token_hint };
    deviceStorage.write(HINT, JSON.stringify(hint));
  }
  showSuccess(translate('common.signed_in'));
  location.hash = '#/';
  // The page chose its background tasks when the phone had no server yet, so it starts again.
  if (get(nativeSetupPending)) {
    setWay('phone with server');
    location.reload();
  } else await loadAuthState();
}

export const signOutHint = () => deviceStorage.readJson<object>(HINT) ?? undefined;
export const forgetSignOutHint = () => deviceStorage.write(HINT, null);

/** Decodes an error, which is encoded once more than the rest of the address. */
function decoded(text: string): string {
  try {
    return decodeURIComponent(text);
  } catch {
    return text;
  }
}
