import type { ServerError } from '@/app/server/request';
import { takeHandoff, type HandedOff } from '@/data/api/account';
import { translate } from '@/i18n';

/**
 * After a sign-in in the browser a link leads back to the app, and any app on the phone could have
 * taken that link. So it holds only a code, which is worth nothing without the verifier that is
 * kept here.
 */
const VERIFIER = 'zv:oidc_app_verifier';

const base64url = (bytes: Uint8Array) =>
  btoa(String.fromCharCode(...bytes))
    .replaceAll('+', '-')
    .replaceAll('/', '_')
    .replaceAll('=', '');

/**
 * Makes a new verifier, and returns its digest as a parameter for the address of the sign-in page.
 * Returns the empty text where the page can't compute digests.
 */
export async function appChallengeParam(): Promise<string> {
  if (!globalThis.crypto?.subtle) return '';
  const verifier = base64url(crypto.getRandomValues(new Uint8Array(32)));
  const digest = await crypto.subtle.digest('SHA-256', new TextEncoder().encode(verifier));
  localStorage.setItem(VERIFIER, verifier);
  return `&app_challenge=${base64url(new Uint8Array(digest))}`;
}

export type { HandedOff };

/** Exchanges a code for its session. Each code works once. */
export async function redeemHandoff(code: string, server?: string): Promise<HandedOff> {
  const verifier = localStorage.getItem(VERIFIER);
  localStorage.removeItem(VERIFIER);
  const answer = await takeHandoff(code, verifier, server).catch((error: ServerError) => {
    throw new Error(error.reason ?? translate('errors.sign_in_failed'));
  });
  if (!answer?.token) throw new Error(translate('errors.sign_in_failed'));
  return answer;
}
