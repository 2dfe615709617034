import { explainConnectError, getWay, setAuthToken, setServerUrl, setWay } from '@/app/runtime';
import { keepAccount, setUserMgmt } from '@/app/session';
import { wordsOf } from '@/app/server/request';
import { PATHS } from '@/data/api/account';
import { translate } from '@/i18n';
import { phoneRequest, type PhoneAnswer } from '@/platform/http';
import { setLocalOwner } from './local-copy';
import { signInThrough } from './provider-sign-in';
import {
  signInMethods,
  type AuthStatus,
  type NewSession,
  type SignInMethods,
  type SsoProvider,
} from './status';

/** A server that a phone is about to be connected to. */
export interface FoundServer extends SignInMethods {
  url: string;
  /** On a server without accounts nobody has to sign in. */
  hasAccounts: boolean;
}
export type { NewSession };

const isFine = ({ status }: PhoneAnswer) => status >= 200 && status < 300;
const isPage = ({ data }: PhoneAnswer) => typeof data === 'string' && data.trim().startsWith('<');

/**
 * Matches IP addresses and names that can't belong to a stranger. Such a server rarely has a
 * certificate.
 */
const AT_HOME = /^([\d.]+|\[.+\]|[^.:]+|.+\.(local|lan|home\.arpa|internal))(:\d+)?(\/|$)/i;

/**
 * Returns the addresses to try. People leave out "https://", because their browser never asked for
 * it. A password may go without https only at home: elsewhere an attacker could block https to get
 * at the password.
 */
function addressesOf(typed: string): string[] {
  const url = typed.trim().replace(/\/$/, '');
  if (/^[a-z]+:\/\//i.test(url)) return [url];
  return AT_HOME.test(url) ? [`https://${url}`, `http://${url}`] : [`https://${url}`];
}

/**
 * Sends a request. The phone's own words for a failed connection mean nothing to people, unless the
 * phone itself has refused the connection.
 */
async function ask(...[method, url, body]: Parameters<typeof phoneRequest>): Promise<PhoneAnswer> {
  try {
    return await phoneRequest(method, url, body);
  } catch (error) {
    const told = explainConnectError(error, url);
    if (told !== (error as Error).message) throw new Error(told, { cause: error });
    const host = url.split('/')[2] ?? url;
    const title = translate('sync.connection.cant_reach_title', { host });
    const advice = translate('sync.connection.check_connection');
    throw new Error(`${title}. ${advice}`, { cause: error });
  }
}

async function reach(url: string): Promise<string> {
  const health = await ask('GET', url + PATHS.health);
  if (!isFine(health) || isPage(health)) throw new Error(translate('errors.server_not_reachable'));
  return url;
}

/** Looks for a server at an address that somebody typed, and asks how people sign in there. */
export async function findServer(typed: string): Promise<FoundServer> {
  const [first = '', second] = addressesOf(typed);
  const url = await reach(first).catch((error) => {
    if (second) return reach(second);
    throw error;
  });
  const status = await ask('GET', url + PATHS.status).catch(() => null);
  const said = status && isFine(status) && !isPage(status) ? (status.data as AuthStatus) : {};
  const hasAccounts = said.active !== false;
  const methods = hasAccounts ? signInMethods(said) : { providers: [], password: false };
  return { url, hasAccounts, ...methods };
}

/** Signs in at a server that this phone does not use yet. */
export async function signInAt(
  url: string,
  username: string,
  password: string,
): Promise<NewSession> {
  const body = { username: username.trim(), password };
  const answer = await ask('POST', url + PATHS.signIn, body);
  const { token, user } = (answer.data ?? {}) as Partial<NewSession>;
  if (!isFine(answer) || !token)
    throw new Error(wordsOf(answer.data) ?? translate('native_setup.errors.login_failed'));
  return { token, user };
}

/** From the next start on this phone works with the server. */
export async function useServer(url: string, { token, user }: NewSession): Promise<void> {
  await setAuthToken(token);
  setServerUrl(url);
  if (user) keepAccount(user);
  setUserMgmt(true);
  setWay('phone with server');
}

/**
 * Connects the phone to a server on which people sign in through a provider. The link that brings
 * them back needs the address, so it is stored before. If they never come back, the app asks again
 * how the phone is used. A phone alone stays alone until its data is on the server.
 */
export async function useServerThrough(url: string, provider: SsoProvider): Promise<void> {
  if (getWay() === 'phone alone') return signInThrough(provider, url);
  setServerUrl(url);
  await signInThrough(provider);
}

/** From the next start on this phone keeps all data to itself. */
export async function useAlone(): Promise<void> {
  setWay('phone alone');
  setServerUrl(null);
  await setLocalOwner().catch((error: Error) =>
    console.warn('[account] the copy could not be marked as local:', error.message),
  );
}
