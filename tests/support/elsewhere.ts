import type { Client } from './serve';

export const cookieOf = (response: Response, name = 'zv_token') =>
  response.headers
    .getSetCookie()
    .find((cookie) => cookie.startsWith(`${name}=`))
    ?.split(';')[0] ?? '';

/** Signs somebody in at the provider and comes back, as a browser does. Returns the last answer. */
export async function signInElsewhere(
  { anybody }: { anybody: Client },
  id: number,
  query = '',
  name = 'Zoe',
) {
  const begun = await anybody.send('GET', `/auth/oidc/login/${id}?${query}`);
  const atProvider = begun.headers.get('location')!;
  // The server has refused to begin, and says why.
  if (!atProvider.includes('/protocol/')) return begun;
  const body = new URLSearchParams({ name });
  const known = await fetch(atProvider, { method: 'POST', body, redirect: 'manual' });
  const headers = { Cookie: cookieOf(begun, 'zv_sign_in'), 'Sec-Fetch-Site': 'cross-site' };
  const back = known.headers.get('location')!;
  const answer = await fetch(back, { headers, redirect: 'manual' });
  const next = new URL(answer.headers.get('location') ?? back, back);
  // The server has a path of its own since the provider was told its address.
  return next.pathname.includes('/callback/') && next.href !== back
    ? fetch(next, { headers, redirect: 'manual' })
    : answer;
}

/** Returns the reason that the page shows after a refused sign-in. */
export function refusalOf(response: Response): string {
  const query = new URLSearchParams(response.headers.get('location')!.split('?')[1]);
  return decodeURIComponent(query.get('oidc_error') ?? query.get('error') ?? '');
}
