import { explainConnectError, getWay, setAuthToken, setServerUrl, setWay } from '@/app/runtime';
import { keepAccount, setUserMgmt } from '@/app/session';
import { PATHS } from '@/data/api/account';
import { translate } from '@/i18n';
import { phoneRequest, type PhoneAnswer } from '@/platform/http';
import { setLocalOwner } from './local-copy';
import { signInThrough } from './provider';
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
  /** Without accounts there is none to sign in with. */
  hasAccounts: boolean;
}
export type { NewSession };

const isFine = ({ status }: PhoneAnswer) => status >= 200 && status < 300;
const isPage = ({ data }: PhoneAnswer) => typeof data === 'string' && data.trim().startsWith('<');

/** Numbers, and names that no stranger can own: hardly anybody has a certificate for one. */
const AT_HOME = /^([\d.]+|\[.+\]|[^.:]+|.+\.(local|lan|home\.arpa|internal))(:\d+)?(\/|$)/i;

/**
 * People leave out what their browser never asked them for. Elsewhere than at home a password must not
 * go without https only because somebody on the way holds that up.
 */
function addressesOf(typed: string): string[] {
  const url = typed.trim().replace(/\/$/, '');
  if (/^[a-z]+:\/\//i.test(url)) return [url];
  return AT_HOME.test(url) ? [`https://${url}`, `http://${url}`] : [`https://${url}`];
}

/** What a phone says of a failed connection is for engineers, but for one that it refuses itself. */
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

/** Looks for a server at an address that somebody typed, and how to sign in there. */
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
  const { token, user, error } = (answer.data ?? {}) as Partial<NewSession> & { error?: string };
  if (!isFine(answer) || !token)
    throw new Error(error || translate('native_setup.errors.login_failed'));
  return { token, user };
}

/** From the next start on this phone is a window to the server. */
export async function useServer(url: string, { token, user }: NewSession): Promise<void> {
  await setAuthToken(token);
  setServerUrl(url);
  if (user) keepAccount(user);
  setUserMgmt(true);
  setWay('phone with server');
}

/**
 * The same for who has their account elsewhere. The link that brings them back needs the address, and
 * settles how the phone is used: who never comes back is asked again. A phone alone first has its data to
 * hand over.
 */
export async function useServerThrough(url: string, provider: SsoProvider): Promise<void> {
  if (getWay() === 'phone alone') return signInThrough(provider, url);
  setServerUrl(url);
  await signInThrough(provider);
}

/** From the next start on this phone keeps everything to itself. */
export async function useAlone(): Promise<void> {
  setWay('phone alone');
  setServerUrl(null);
  await setLocalOwner().catch((error: Error) =>
    console.warn('[account] the copy could not be marked as local:', error.message),
  );
}
